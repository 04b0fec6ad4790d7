-- A price agreed afterwards. With a customer it is sales without goods. With a supplier it changes the value of what is
-- still here of the delivery, wherever that lies by now; the share already gone is cost.
create or replace function post_price_line(rule S_BillPosting, head jsonb, line tmp_dj_line, about jsonb) returns tmp_dj_line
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
    lots Store_pihao_pici[];
    here numeric;
    kept numeric := 0;
    entry record;
begin
    if rule.owed = 'yshye' then
        perform move_stock(number, line.dj_sn, goods, place, xshe => amount, GuidPiCi => batch, about => about);
        line.ml := amount;
        line.chbje := 0;
        return line;
    end if;
    lots := array(select b from Store_pihao_pici b where b.spid = goods and b.pici_from = delivery and b.shl > 0
                  order by b.GuidPiCi = batch desc, b.GuidPiCi);
    select sum(b.shl) into here from unnest(lots) b;
    if here > 0 then
        select sum(s.quantity) into delivered from standing_prices(source.djbh, source.dj_sn) s;
        kept := round(amount * here / greatest(delivered, abs(line.shl), here), 2);
    end if;
    if kept < 0 then        -- each place has its goods' value at any time
        perform share_value(lots, kept, about);
    end if;
    select * into entry from move_stock(number, line.dj_sn, goods, coalesce(lots[1].hw, place), rkje => amount, chkje => amount - kept,
                                        GuidPiCi => coalesce(lots[1].GuidPiCi, batch), about => about);
    if kept > 0 then
        perform share_value(lots, kept, about);
    end if;
    update Store_pihao_pici b set gebjj = greatest(b.gebjj + round(kept / here, 5), 0)
    where b.spid = goods and b.pici_from = delivery and here > 0;
    line.chbje := amount;
    line.bukccb := amount - entry.cost;
    line.ml := 0;
    return line;
end $$;
