-- The same check for the simplified form.
create or replace function SOF_dj_field_verify(
    djlxbs text, fieldname text, dzyid text, gzid text default '', dj_sn integer default 0, spid text default '',
    hw text default '', pihao text default '', shl numeric default 0, hshj numeric default 0, chbdj numeric default 0,
    shlv numeric default 0, xgdjbh text default '', recnum integer default 0, GuidPiCi text default '',
    baosshl numeric default 0, diaorsl numeric default 0, diaocsl numeric default 0, xgRowGuid text default '')
returns table (message text, detail text, code integer)
language sql stable as $$
    select * from SPBill_Verify_BillField(djlxbs, fieldname, dzyid, gzid, dj_sn, spid, hw, pihao, shl, hshj, chbdj,
                                          shlv, xgdjbh, recnum, GuidPiCi, baosshl, diaorsl, diaocsl, xgRowGuid);
$$;
