-- Posts the maintenance of key goods that was prepared at a workstation.
create or replace function GSP_zhongdianyanghu_mxls_Tally(
    clientid text, FangAnCode text, FangAnName text, CheckDate text, huowname text default '', yhy text default '',
    fdbs text default '', mkbh text default 'A', out djbh_new text)
language sql as $$
    select post_maintenance('zhdyh', 'GYZ', clientid, FangAnCode, FangAnName, CheckDate, huowname, yhy);
$$;
