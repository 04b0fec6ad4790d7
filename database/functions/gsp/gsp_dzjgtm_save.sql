-- Keeps the supervision codes that a workstation has scanned.
create or replace function gsp_dzjgtm_save(salelb text, clientid text) returns void
language plpgsql as $$
declare
    known record;
begin
    select t.DataCode, t.CorpOrderID into known
    from GSP_dzjgm_tmp t join DAT_dzjgm d using (DataCode, salelb, dj_type, CorpOrderID)
    where t.clientid = gsp_dzjgtm_save.clientid order by t.RowID limit 1;
    if found then
        perform refuse(3, format('电子监管码 %s 已经为单据 %s 保存过，请检查', known.DataCode, known.CorpOrderID));
    end if;
    with saved as (delete from GSP_dzjgm_tmp t where t.clientid = gsp_dzjgtm_save.clientid returning t.*)
    insert into DAT_dzjgm (DataCode, salelb, dj_type, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty, clientid)
    select s.DataCode, coalesce(gsp_dzjgtm_save.salelb, s.salelb), s.dj_type, s.CorpOrderID, s.Actor, s.ActDate, s.ToCorpID, s.beizhu, s.Is_ty, s.clientid
    from saved s;
end $$;
