-- Quotes a line of a warning, less what has come onto the list since the warning was made: two may warn of one
-- shortage. Says whether the goods was on the list before.
create or replace function quote_warned(line SmartStockUpDownWarnDetail) returns boolean
language plpgsql as $$
declare
    quoted numeric;
    missing numeric;
begin
    perform pg_advisory_xact_lock(hashtext('quote list'));
    if exists (select from S_FunctionCalls c where c.call_id = line.RowGuid) then
        return false;
    end if;
    quoted := quoted_quantity(line.spid);
    missing := line.bhshl - greatest(quoted - line.listed, 0);
    if quoted > 0 and missing <= 0 then
        return true;
    end if;
    return quote_goods(line.RowGuid, line.spid, missing, line.beizhu, line.dwmch collate "default", line.zhjhdanwbh);
end $$;
