-- The same for what a large bill gets.
create or replace function doubtful_reward(reward Retail_Promotion_MeetMoney) returns text
language plpgsql stable as $$
declare
    rate constant numeric := coalesce(nullif(reward.DiscountRate, 0), 100);
    reached constant numeric := coalesce(reward.MeetMoney, 0);  -- 0: every bill
    off constant numeric := coalesce(reward.SubtractMoney, 0);
    less constant numeric := round(off + reached * (100 - rate) / 100, 2);
begin
    if rate not between 1 and 100 then
        perform refuse(1, format('整单折扣率 %s 不在 1 到 100 之间：100 不打折，95 是九五折，请重新填写', trim_scale(rate)));
    elsif reached < 0 or off < 0 then
        perform refuse(1, '满足金额和立减金额不能为负数，请重新填写');
    elsif off = 0 and rate = 100 then
        perform refuse(1, '请填写大于零的立减金额，或者小于 100 的整单折扣率，否则没有优惠');
    elsif off > 0 and less >= reached then
        perform refuse(1, format('满 %s 元优惠 %s 元等于白送：立减金额必须小于满足金额，请重新填写',
                                 trim_scale(reached), trim_scale(less)));
    end if;
    return case when less > reached / 2 then format('满 %s 元优惠 %s 元，超过一半', trim_scale(reached), trim_scale(less))
                when reached = 0 then format('满足金额为零，每张小票都只收 %s%%', trim_scale(rate)) end;
end $$;

create or replace function keep_reward() returns trigger
language plpgsql as $$
begin
    perform doubtful_reward(new);
    return new;
end $$;

create or replace trigger keep_reward before insert or update of MeetMoney, SubtractMoney, DiscountRate
on Retail_Promotion_MeetMoney for each row execute function keep_reward();
