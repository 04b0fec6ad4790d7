-- A supervision code was scanned. The workstation keeps it until all are saved.
create or replace function gsp_dzjgtm_input(
    salelb text, dj_type text, DataCode text, CorpOrderID text, Actor text, ActDate text, ToCorpID text, beizhu text, Is_ty text,
    clientid text) returns void
language sql as $$
    insert into GSP_dzjgm_tmp (salelb, dj_type, DataCode, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty, clientid)
    values (salelb, dj_type, DataCode, CorpOrderID, Actor, ActDate, ToCorpID, beizhu, Is_ty, clientid) on conflict do nothing;
$$;
