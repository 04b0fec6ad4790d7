-- A batch stays as long as a paid bill or a refund waits to take from it or to bring back to it: who cleared it away
-- would find the goods under the number of their receipt again, or not at all.
create or replace function keep_awaited_batches() returns trigger
language plpgsql as $$
begin
    if exists (select from pos_mxls m where (m.spid, m.GuidPiCi) = (old.spid, old.GuidPiCi)) then
        perform refuse(1, goods_label(old.spid) || format('批号“%s”有已收款的单据等待日清，日清后才能删除', old.pihao));
    end if;
    return old;
end $$;

create or replace trigger keep_awaited_batches before delete on Store_pihao_pici
for each row execute function keep_awaited_batches();
