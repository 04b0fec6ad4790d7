-- A price agreed afterwards. With a customer it is sales without goods. With a supplier it changes the value of what is
-- still here of the batch; the share already gone is cost.
create or replace function post_price_line(rule S_BillPosting, head jsonb, line jsonb, about jsonb) returns jsonb
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    amount constant numeric := line_number(line, rule.jefld);
    quantity constant numeric := abs(line_number(line, 'shl'));
    place constant text := coalesce(nullif(line ->> 'hw', ''), head ->> 'hw');
    lot Store_pihao_pici;
    gone numeric := 0;
    entry record;
begin
    if rule.owed = 'yshye' then
        perform move_stock(number, (line ->> 'dj_sn')::integer, line ->> 'spid', place, xshe => amount, GuidPiCi => line ->> 'guidpici', about => about);
        return line || jsonb_build_object('ml', amount, 'chbje', 0);
    end if;
    select * into lot from Store_pihao_pici b where b.GuidPiCi = line ->> 'guidpici';
    if line ? 'reversed_sn' then
        select -k.chkje into gone from splsk k where k.djbh = number and k.dj_sn = (line ->> 'reversed_sn')::integer limit 1;
    elsif quantity > 0 then
        gone := round(amount * (quantity - least(quantity, greatest(coalesce(lot.shl, 0), 0))) / quantity, 2);
    end if;
    select * into entry from move_stock(number, (line ->> 'dj_sn')::integer, line ->> 'spid', place,
                                        rkje => amount, chkje => gone, GuidPiCi => line ->> 'guidpici', about => about);
    update Store_pihao_pici b set gebjj = greatest(b.gebjj + round(amount / nullif(quantity, 0), 5), 0)
    where b.GuidPiCi = lot.GuidPiCi and quantity > 0;
    return line || jsonb_build_object('chbje', amount, 'bukccb', amount - entry.cost, 'ml', 0);
end $$;
