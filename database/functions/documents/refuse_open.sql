-- Nobody deletes or withdraws a saved document while somebody has it open to change it.
create or replace function refuse_open(djbh text) returns void
language plpgsql as $$
begin
    if exists (select from tmp_dj_baohu b where b.xgdjbh = refuse_open.djbh and document_is_open(b.gzid)) then
        perform refuse(4, format('单据 %s 正在修改，请等它保存或关闭后再试', djbh));
    end if;
end $$;
