-- The stock of a goods by location.
create or replace function SPQuery_spdpfx_hw(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (hwbh text, huowname text, hwshl numeric, chbdj numeric, hwje numeric)
language sql stable as $$
    select h.hwbh, h.huowname, s.hwshl, s.chbdj, s.hwje from hwsp s join huoweizl h on h.hw = s.hw
    where s.spid = SPQuery_spdpfx_hw.spid and s.hwshl <> 0 order by h.hwbh;
$$;
