-- Keeps the supervision codes that a workstation has scanned.
create or replace function gsp_dzjgtm_save(salelb text, clientid text) returns void
language sql as $$
    with saved as (delete from GSP_dzjgm_tmp t where t.clientid = gsp_dzjgtm_save.clientid returning t.*)
    insert into DAT_dzjgm (DataCode, salelb, dj_type, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty, clientid)
    select s.DataCode, coalesce(gsp_dzjgtm_save.salelb, s.salelb), s.dj_type, s.CorpOrderID, s.Actor, s.ActDate,
           s.ToCorpID, s.beizhu, s.Is_ty, s.clientid
    from saved s
    on conflict do nothing;     -- by somebody else meanwhile
$$;
