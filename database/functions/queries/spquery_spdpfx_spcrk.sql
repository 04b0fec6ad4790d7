-- The ledger of a goods from a day on.
create or replace function SPQuery_spdpfx_spcrk(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (djbh text, rq text, zhy text, huowname text, pihao text, rkshl numeric, rkje numeric, chkshl numeric,
               chkje numeric, jcshl numeric)
language sql stable as $$
    select k.djbh, k.rq, k.zhy, h.huowname, k.pihao, k.rkshl, k.rkje, k.chkshl, k.chkje, k.jcshl
    from splsk k left join huoweizl h on h.hw = k.hw
    where k.spid = SPQuery_spdpfx_spcrk.spid and k.rq >= left(BeginDate, 10) order by k.plh;
$$;
