-- The sales of a goods to customers from a day on.
create or replace function SPQuery_spdpfx_xwxx(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (djbh text, rq text, danwbh text, dwmch text, pihao text, sxrq text, shl numeric, hshj numeric,
               hsje numeric, ml numeric)
language sql stable as $$
    select l.djbh, l.rq, l.danwbh, l.dwmch, l.pihao, l.sxrq, l.shl, l.hshj, l.hsje, l.ml
    from document_lines_of('yshye', BeginDate, spid) l;
$$;
