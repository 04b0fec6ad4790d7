-- A supervision code was scanned. The workstation keeps it until all are saved; one that its document has already is
-- refused at once.
create or replace function gsp_dzjgtm_input(
    salelb text, dj_type text, DataCode text, CorpOrderID text, Actor text, ActDate text, ToCorpID text, beizhu text,
    Is_ty text, clientid text) returns void
language plpgsql as $$
#variable_conflict use_variable
begin
    if exists (select from DAT_dzjgm d
               where (d.DataCode, d.salelb, d.dj_type, d.CorpOrderID) = (DataCode, salelb, dj_type, CorpOrderID)) then
        perform refuse(3, format('电子监管码 %s 已经为单据 %s 保存过，请扫下一个', DataCode, CorpOrderID));
    end if;
    insert into GSP_dzjgm_tmp (salelb, dj_type, DataCode, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty,
                               clientid)
    values (salelb, dj_type, DataCode, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty, clientid)
    on conflict do nothing;
end $$;
