-- What the ledger says that a posted line has cost; null without such a line.
create or replace function cost_booked(RowGuid text) returns numeric
language plpgsql stable as $$
begin
    return (select sum(k.chkje) from ywmxk l join splsk k using (djbh, dj_sn, spid)
            where l.RowGuid = cost_booked.RowGuid);
end $$;
