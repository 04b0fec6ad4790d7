-- Prepares the maintenance of the stock at a workstation.
create or replace function GSP_kucunyanghu_mxls(
    clientid text, FangAnCode text, FangAnName text, CheckDate text, huowname text default '', yhy text default '',
    fdbs text default '', mkbh text default 'A') returns void
language sql as $$
    select prepare_maintenance('kcyh', '常规养护', clientid, FangAnCode, FangAnName, CheckDate, huowname, yhy);
$$;
