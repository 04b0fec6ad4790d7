-- The posted lines of a goods in documents whose numbers begin so, from a day on, newest first.
create or replace function document_lines_of(prefix text, BeginDate text, spid text)
returns table (djbh text, rq text, danwbh text, dwmch text, pihao text, sxrq text, shl numeric, hshj numeric, hsje numeric, ml numeric)
language sql stable as $$
    select c.djbh, c.rq, d.danwbh, d.dwmch, y.pihao, y.sxrq, y.shl, y.hshj, y.hsje, y.ml
    from ywmxk y join cwk c on c.djbh = y.djbh left join mchk d on d.dwbh = c.dwbh
    where y.spid = document_lines_of.spid and y.djbh like prefix || '%' and BeginDate <> '' and c.rq >= left(BeginDate, 10)
    order by c.rq desc, c.djbh desc, y.dj_sn;
$$;
