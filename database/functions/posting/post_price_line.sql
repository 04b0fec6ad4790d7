-- A price agreed afterwards. With a customer it is sales without goods. With a supplier stock and sales cost what
-- they would if it had been the price from the start.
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
    delivery constant text := coalesce((select b.pici_from from known_batches b where b.GuidPiCi = batch), batch);
    pieces numeric;
    places jsonb;
    first record;
    kept numeric;
    gone numeric := 0;
    entry record;
begin
    if rule.owed = 'yshye' then
        perform move_stock(number, line.dj_sn, goods, place, xshe => amount, GuidPiCi => batch, about => about);
        line.ml := amount;
        line.chbje := 0;
        return line;
    end if;
    select greatest(sum(s.quantity), abs(line.shl), (select sum(l.packs) from left_of_delivery(goods, delivery) l))
    into pieces from standing_prices(source.djbh, source.dj_sn) s;
    perform change_own_cost(goods, delivery, amount / pieces);

    places := case when costed_singly((select g.chbjs from spkfk g where g.spid = goods))
                   then share_by_piece(source, delivery, pieces, amount)
                   else follow_amount(source, delivery, amount) end;
    kept := coalesce((select sum(p.je) from jsonb_to_recordset(places) p(je numeric)), 0);
    select coalesce(f.hw, place) as hw, l.GuidPiCi as batch into first
    from (values (true)) one
    left join jsonb_to_recordset(places) f(spid text, hw text) on f.spid = goods
    left join left_of_delivery(goods, delivery) l on (l.spid, l.hw) = (goods, coalesce(f.hw, place))
    order by f.hw = place desc, l.GuidPiCi = batch desc, f.hw, l.GuidPiCi limit 1;
    if kept < 0 then        -- each place has its goods' value at any time
        gone := share_value(goods, first.hw, places, about);
    end if;
    select * into entry from move_stock(number, line.dj_sn, goods, first.hw, rkje => amount, chkje => amount - kept,
                                        GuidPiCi => first.batch, about => about);
    if kept > 0 then
        gone := share_value(goods, first.hw, places, about);
    end if;
    line.chbje := amount;
    line.bukccb := amount - entry.cost - gone;
    line.ml := 0;
    return line;
end $$;
