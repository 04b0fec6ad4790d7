-- Goods on the list that come in are no longer on their way: what is missing after that has to be ordered again.
create or replace function receive_quoted() returns trigger
language plpgsql as $$
declare
    received numeric := new.rkshl;
    line SmartQuoteGoodsSumList;
begin
    if not exists (select from SmartQuoteGoodsSumList q where q.spid = new.spid and q.OrderGoodsState = '2已在途') then
        return null;
    end if;
    perform pg_advisory_xact_lock(hashtext('quote list'));
    for line in select * from SmartQuoteGoodsSumList q where q.spid = new.spid and q.OrderGoodsState = '2已在途'
    order by q.RowID loop
        if received >= line.bhshl then
            update SmartQuoteGoodsSumList q set OrderGoodsState = '3已入库' where q.RowID = line.RowID;
        else
            update SmartQuoteGoodsSumList q set bhshl = line.bhshl - received where q.RowID = line.RowID;
        end if;
        received := received - line.bhshl;
        exit when received <= 0;
    end loop;
    return null;
end $$;

create or replace trigger receive_quoted after insert on splsk
for each row when (new.rkshl > 0 and (rule_of(new.djbh)).wasordered) execute function receive_quoted();
