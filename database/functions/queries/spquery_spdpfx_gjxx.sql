-- The purchases of a goods from a day on.
create or replace function SPQuery_spdpfx_gjxx(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (djbh text, rq text, danwbh text, dwmch text, pihao text, sxrq text, shl numeric, hshj numeric,
               hsje numeric)
language sql stable as $$
    select l.djbh, l.rq, l.danwbh, l.dwmch, l.pihao, l.sxrq, l.shl, l.hshj, l.hsje
    from document_lines_of('yfye', BeginDate, spid) l;
$$;
