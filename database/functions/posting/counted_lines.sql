-- The counted lines of a count sheet, of the newer or the older kind, with book minus counted. Articles that were switched off
-- since are left alone like those that nobody has counted.
create or replace function counted_lines(djbh text)
returns table (dj_sn integer, spid text, hw text, pihao text, sxrq text, baozhiqi text, psshl numeric, psje numeric)
language sql stable as $$
    select m.dj_sn, m.spid, coalesce(nullif(m.hw, ''), h.hw), m.pihao, m.sxrq, m.baozhiqi, m.psshl, m.psje
    from Base_PanDian_New_mx m join Base_PanDian_New_hz h using (djbh) join usable_goods using (spid)
    where m.djbh = counted_lines.djbh and m.IsNo_PanDian = '是'
    union all
    select m.dj_sn::integer, m.spid, coalesce(nullif(m.hw, ''), h.hw), m.pihao, m.sxrq, '', m.psshl, m.psje
    from pdmx m join pdhz h using (djbh) join usable_goods using (spid)
    where m.djbh = counted_lines.djbh and m.pdbz = '是'
    order by 1;
$$;
