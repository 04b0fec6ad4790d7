-- From whom a goods came last.
create or replace function last_purchase(spid text) returns mchk
language plpgsql stable as $$
declare
    supplier mchk;
begin
    select d.* into supplier from ywmxk y join cwk c using (djbh) join mchk d on d.dwbh = c.dwbh
    where y.spid = last_purchase.spid and y.djbh like 'JHA%' and y.shl > 0 order by c.rq desc, c.djbh desc limit 1;
    return supplier;
end $$;
