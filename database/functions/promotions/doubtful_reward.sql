-- The same for what a large bill gets.
create or replace function doubtful_reward(reward Retail_Promotion_MeetMoney) returns text
language plpgsql stable as $$
declare
    rate constant numeric := coalesce(nullif(reward.DiscountRate, 0), 100);
    less constant numeric := round(coalesce(reward.SubtractMoney, 0) + reward.MeetMoney * (100 - rate) / 100, 2);
begin
    if rate not between 1 and 100 then
        perform refuse(1, format('整单折扣率 %s 不在 1 到 100 之间：100 不打折，95 是九五折，请重新填写', trim_scale(rate)));
    elsif coalesce(reward.MeetMoney, 0) <= 0 then
        perform refuse(1, '满足金额必须大于零，请重新填写');
    elsif less <= 0 then
        perform refuse(1, '请填写大于零的立减金额，或者小于 100 的整单折扣率，否则没有优惠');
    elsif less >= reward.MeetMoney then
        perform refuse(1, format('满 %s 元优惠 %s 元等于白送：立减金额必须小于满足金额，请重新填写',
                                 trim_scale(reward.MeetMoney), trim_scale(less)));
    end if;
    return case when less > reward.MeetMoney / 2
        then format('满 %s 元优惠 %s 元，超过一半', trim_scale(reward.MeetMoney), trim_scale(less)) end;
end $$;

create or replace function keep_reward() returns trigger
language plpgsql as $$
begin
    perform doubtful_reward(new);
    return new;
end $$;

create or replace trigger keep_reward before insert or update of MeetMoney, SubtractMoney, DiscountRate
on Retail_Promotion_MeetMoney for each row execute function keep_reward();
