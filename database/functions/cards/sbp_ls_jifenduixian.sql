-- Points pay for a bill, whose number comes as call_id. The money goes into the book 积分兑现 when the bill is submitted.
-- What a point is worth, the shop says now; what goes back is worth what it was, as dx_koul has it.
create or replace function SBP_ls_JiFenDuiXian(
    CardID text, djbs text, fdbs text, mkbh text, dx_jifen numeric, jfdxje numeric, dx_koul numeric, Remark text,
    username text, call_id text default '') returns void
language plpgsql as $$
declare
    needed constant numeric := round(jfdxje * case when jfdxje > 0 then cast(setting('零售控制', '积分兑现扣率',
            '100') as numeric)
                                                   else dx_koul end, 2);
begin
    if coalesce(dx_jifen, 0) = 0 or round(dx_jifen, 2) is distinct from needed then
        perform refuse(1, format('兑现 %s 元需要 %s 积分，不是 %s，请重新兑现', as_money(jfdxje), trim_scale(needed), dx_jifen));
    end if;
    perform lock_bill(coalesce(call_id, ''), array[CardID]);
    if call_once(call_id) is null then
        perform move_card(CardID, coalesce(nullif(call_id, ''), next_number(djbs)), '兑现', jifen => -dx_jifen,
                          jfdxje => jfdxje, Remark => Remark, username => username, fdbs => fdbs, call_id => call_id);
    end if;
end $$;
