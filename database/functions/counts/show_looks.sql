-- Lets the lines of a posted count sheet say what was booked.
create or replace function show_looks(djbh text) returns void
language sql as $$
    update Base_PanDian_New_mx m
    set (pihao, zhmshl, psshl, zhmje, psje) = (l.pihao, l.shpshl + l.psshl, l.psshl,
                                               m.shpje + round(l.psshl * l.chbdj, 2), round(l.psshl * l.chbdj, 2))
    from looks l
    where m.djbh = show_looks.djbh and (l.djbh, l.dj_sn) = (m.djbh, m.dj_sn)
      and (l.pihao, l.psshl) <> (m.pihao, m.psshl);
    update pdmx m
    set (pihao, zhmshl, psshl, zhmje, psje) = (l.pihao, l.shpshl + l.psshl, l.psshl,
                                               m.shpje + round(l.psshl * l.chbdj, 2), round(l.psshl * l.chbdj, 2))
    from looks l
    where m.djbh = show_looks.djbh and (l.djbh, l.dj_sn) = (m.djbh, m.dj_sn)
      and (l.pihao, l.psshl) <> (m.pihao, m.psshl);
$$;
