-- Tells at once when a rule for points can't be used. Bills read the rules themselves, by their own day.
create or replace function SPRetail_CuXiao_jfbs_Rule(
    clientid text, IsNO_JiFenRi text, fdbs text, mkbh text default 'A') returns void
language plpgsql stable as $$
declare
    wrong text;
begin
    select r.name into wrong
    from (select u.FangAnName as name, u.jfbs_jfr, u.jfbs_fjfr from CuXiao_jfbs_Rule u
          union all select z.spbh || ' ' || z.spmch, z.jfbs_jfr, z.jfbs_fjfr from CuXiao_jfbs_zdyspmx z) r
    where coalesce(r.jfbs_jfr, -1) < 0 or coalesce(r.jfbs_fjfr, -1) < 0 limit 1;
    if wrong is not null then
        perform refuse(1, format('“%s”的积分倍数没有填写或小于零，请在“会员积分规则设置”里更正', wrong));
    end if;
end $$;
