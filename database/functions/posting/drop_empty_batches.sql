-- Takes the batch numbers out of a location of which nothing is there, and nothing waits to be booked.
create or replace function drop_empty_batches(huowname text) returns void
language plpgsql as $$
declare
    places constant text[] := array(select h.hw from huoweizl h where h.huowname = drop_empty_batches.huowname);
    goods constant text[] := array(select p.spid from sphwph p where p.hw = any (places) and p.shl = 0);
begin
    perform lock_for_posting('', spids => goods);
    delete from sphwph p
    where p.hw = any (places) and p.spid = any (goods) and p.shl = 0
      and not exists (select from Store_pihao_pici b join pos_mxls w using (spid, GuidPiCi)
                      where (b.spid, b.hw, b.pihao) = (p.spid, p.hw, p.pihao));
end $$;
