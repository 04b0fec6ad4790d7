-- Notes what people have seen on the shelves for a count sheet of either kind, as long as none of it is in the books.
create or replace function take_looks(djbh text) returns void
language sql as $$
    delete from looks l where l.djbh = take_looks.djbh;
    insert into looks (djbh, dj_sn, spid, hw, GuidPiCi, pihao, zhmshl, shpshl, chbdj, plh, counted_at)
    select m.djbh, m.dj_sn, m.spid, coalesce(nullif(m.hw, ''), h.hw), m.GuidPiCi, m.pihao, m.shpshl + m.psshl, m.shpshl,
           coalesce(round(m.psje / nullif(m.psshl, 0), 5), m.chbdj), m.plh, m.counted_at
    from Base_PanDian_New_mx m join Base_PanDian_New_hz h using (djbh)
    where m.djbh = take_looks.djbh and m.IsNo_PanDian = '是'
    union all
    select m.djbh, m.dj_sn, m.spid, coalesce(nullif(m.hw, ''), h.hw), m.GuidPiCi, m.pihao, m.shpshl + m.psshl, m.shpshl,
           coalesce(round(m.psje / nullif(m.psshl, 0), 5), m.chbdj), m.plh, m.counted_at
    from pdmx m join pdhz h using (djbh)
    where m.djbh = take_looks.djbh and m.pdbz = '是';
$$;
