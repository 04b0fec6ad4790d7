-- Lets the lines of a posted count sheet say what was booked.
create or replace function show_looks(djbh text) returns void
language sql as $$
    update Base_PanDian_New_mx m
    set (pihao, sxrq, baozhiqi, zhmshl, psshl, zhmje, psje) =
        (l.pihao, coalesce(p.sxrq, m.sxrq), coalesce(p.baozhiqi, m.baozhiqi), l.shpshl + l.psshl, l.psshl,
         m.shpje + round(l.psshl * l.chbdj, 2), round(l.psshl * l.chbdj, 2))
    from looks l left join Store_pihao_pici p using (GuidPiCi)
    where m.djbh = show_looks.djbh and (l.djbh, l.dj_sn) = (m.djbh, m.dj_sn)
      and (l.pihao, l.psshl) <> (m.pihao, m.psshl);
    update pdmx m
    set (pihao, sxrq, zhmshl, psshl, zhmje, psje) =
        (l.pihao, coalesce(p.sxrq, m.sxrq), l.shpshl + l.psshl, l.psshl, m.shpje + round(l.psshl * l.chbdj, 2),
         round(l.psshl * l.chbdj, 2))
    from looks l left join Store_pihao_pici p using (GuidPiCi)
    where m.djbh = show_looks.djbh and (l.djbh, l.dj_sn) = (m.djbh, m.dj_sn)
      and (l.pihao, l.psshl) <> (m.pihao, m.psshl);
$$;
