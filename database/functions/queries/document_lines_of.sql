-- What was bought (yfye) or sold (yshye) of a goods from a day on, newest first, each line on the day when it was
-- posted. A corrected price is neither.
create or replace function document_lines_of(side text, BeginDate text, spid text)
returns table (djbh text, rq text, danwbh text, dwmch text, pihao text, sxrq text, shl numeric, hshj numeric,
               hsje numeric, ml numeric, is_chonghong text, dj_sn integer)
language sql stable as $$
    select c.djbh, s.rq, d.danwbh, d.dwmch, y.pihao, y.sxrq, y.shl, y.hshj, y.hsje, y.ml, y.is_chonghong, y.dj_sn
    from splsk s join ywmxk y on (y.djbh, y.dj_sn) = (s.djbh, s.dj_sn) join cwk c on c.djbh = y.djbh
    left join mchk d on d.dwbh = c.dwbh
    where s.spid = document_lines_of.spid and left(s.djbh, 3) in (select b.djbs from S_BillPosting b
                                                                  where b.owed = side and b.movement <> 'price')
      and s.rq >= left(BeginDate, 10)
    order by s.rq desc, c.djbh desc, y.dj_sn;
$$;
