-- From whom a goods came last: nobody, when it hasn't been bought yet, or all of that was taken back.
create or replace function last_purchase(spid text) returns setof mchk
language sql stable as $$
    select d.* from ywmxk y join cwk c using (djbh) join mchk d on d.dwbh = c.dwbh
    where y.spid = last_purchase.spid and y.shl > 0 and y.is_chonghong <> '是'
      and left(y.djbh, 3) in (select b.djbs from S_BillPosting b where (b.movement, b.owed) = ('receipt', 'yfye'))
    order by c.rq desc, c.djbh desc limit 1;
$$;
