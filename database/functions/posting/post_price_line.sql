-- A price agreed afterwards. With a customer it is sales without goods. With a supplier it changes the value of what is
-- still here of the delivery, wherever that lies by now; the share already gone is cost.
create or replace function post_price_line(rule S_BillPosting, head jsonb, line tmp_dj_line,
                                           about jsonb) returns tmp_dj_line
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    goods constant text := line.spid;
    place constant text := coalesce(nullif(line.hw, ''), head ->> 'hw');
    batch constant text := line.GuidPiCi;
    amount constant numeric := line_value(line, rule.jefld);
    source constant ywmxk := origin_line(line.xgRowGuid);
    delivery constant text := coalesce((select b.pici_from from Store_pihao_pici b where b.GuidPiCi = batch), batch);
    delivered numeric;
    first record;
    here numeric;
    kept numeric := 0;
    gone numeric := 0;
    entry record;
begin
    if rule.owed = 'yshye' then
        perform move_stock(number, line.dj_sn, goods, place, xshe => amount, GuidPiCi => batch, about => about);
        line.ml := amount;
        line.chbje := 0;
        return line;
    end if;
    select sum(l.packs) into here from left_of_delivery(goods, delivery) l;
    if here > 0 then
        select sum(s.quantity) into delivered from standing_prices(source.djbh, source.dj_sn) s;
        kept := round(amount * here / greatest(delivered, abs(line.shl), here), 2);
    end if;
    select coalesce(l.hw, place) as hw, coalesce(l.GuidPiCi, batch) as batch into first
    from (values (true)) one left join left_of_delivery(goods, delivery) l on l.spid = goods and l.packs > 0
    order by l.GuidPiCi = batch desc, l.GuidPiCi limit 1;
    perform even_out(goods, l.spid, l.hw) from left_of_delivery(goods, delivery) l where l.packs > 0;
    if kept < 0 then        -- each place has its goods' value at any time
        gone := share_value(goods, delivery, first.hw, first.batch, kept, about);
    end if;
    select * into entry from move_stock(number, line.dj_sn, goods, first.hw, rkje => amount, chkje => amount - kept,
                                        GuidPiCi => first.batch, about => about);
    if kept > 0 then
        gone := share_value(goods, delivery, first.hw, first.batch, kept, about);
    end if;
    if here > 0 then
        update Store_pihao_pici b set gebjj = greatest(b.gebjj + round(kept / here / l.units, 5), 0)
        from left_of_delivery(goods, delivery) l where b.GuidPiCi = l.GuidPiCi;
    end if;
    line.chbje := amount;
    line.bukccb := amount - entry.cost - gone;
    line.ml := 0;
    return line;
end $$;
