-- Prepares the maintenance of key goods at a workstation.
create or replace function GSP_zhongdianyanghu_mxls(
    clientid text, FangAnCode text, FangAnName text, CheckDate text, huowname text default '', yhy text default '',
    fdbs text default '', mkbh text default 'A') returns void
language sql as $$
    select prepare_maintenance('zhdyh', '重点养护', clientid, FangAnCode, FangAnName, CheckDate, huowname, yhy);
$$;
