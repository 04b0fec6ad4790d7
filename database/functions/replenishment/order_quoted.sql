-- So much of a goods is ordered from a supplier: what stands on the list of it is on its way, the rest still has to be
-- ordered. Less than nothing: it won't come with that order and has to be ordered again.
create or replace function order_quoted(djbh text, spid text, ordered numeric) returns void
language plpgsql as $$
declare
    line SmartQuoteGoodsSumList;
begin
    if ordered = 0 or (rule_of(djbh)).partner <> 'supplier'
      or not exists (select from SmartQuoteGoodsSumList q where q.spid = order_quoted.spid) then
        return;
    end if;
    perform pg_advisory_xact_lock(hashtext('quote list'));
    if ordered < 0 then
        for line in select * from SmartQuoteGoodsSumList q
        where (q.spid, q.djbh, q.OrderGoodsState) = (order_quoted.spid, order_quoted.djbh, '2已在途') loop
            delete from SmartQuoteGoodsSumList q where q.RowID = line.RowID;
            perform quote_goods(new_guid(), spid, line.bhshl, line.beizhu, line.dwmch collate "default", line.zhjhdanwbh);
        end loop;
        return;
    end if;
    select * into line from SmartQuoteGoodsSumList q where (q.spid, q.OrderGoodsState) = (order_quoted.spid, '1未订货')
    order by q.RowID limit 1;
    if found then
        update SmartQuoteGoodsSumList q set (OrderGoodsState, bhshl, djbh) = ('2已在途', ordered, order_quoted.djbh)
        where q.RowID = line.RowID;
        if line.bhshl > ordered then
            perform quote_goods(new_guid(), spid, line.bhshl - ordered, line.beizhu, line.dwmch collate "default", line.zhjhdanwbh);
        end if;
    end if;
end $$;
