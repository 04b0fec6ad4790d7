-- So much of a goods is ordered from a supplier: what stands on the list of it is on its way, the rest still has to be
-- ordered. Less than nothing: so much won't come with that order and has to be ordered again.
create or replace function order_quoted(djbh text, spid text, ordered numeric) returns void
language plpgsql as $$
declare
    beyond numeric;
begin
    if (rule_of(djbh)).partner <> 'supplier' then
        return;
    end if;
    perform shift_quoted(spid, -ordered, '2已在途', '1未订货', djbh);
    beyond := shift_quoted(spid, ordered, '1未订货', '2已在途', paper => djbh);
    if beyond between 0.01 and ordered - 0.01 then      -- more than was asked for
        update SmartQuoteGoodsSumList q set bhshl = q.bhshl + beyond
        where q.RowID = (select max(o.RowID) from SmartQuoteGoodsSumList o
                         where (o.spid, o.djbh, o.OrderGoodsState) = (order_quoted.spid, order_quoted.djbh, '2已在途'));
    end if;
end $$;
