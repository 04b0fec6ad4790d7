-- What the books say at this moment of the lines of a count sheet of either kind, or of some goods on it. A line means
-- the batch that it was made for, whatever number that goes by now; batches that came later belong to the first line of
-- their number.
create or replace function book_of_lines(djbh text, spids text[] default null)
returns table (dj_sn integer, pihao text, zhmshl numeric, zhmje numeric, chbdj numeric, plh text, counted_at bigint)
language sql stable as $$
    with lines as materialized (
        select l.dj_sn, l.spid, l.hw, l.GuidPiCi, coalesce(b.pihao, l.pihao) as pihao
        from (select m.dj_sn, m.spid, m.hw, m.GuidPiCi, m.pihao from Base_PanDian_New_mx m
              where m.djbh = book_of_lines.djbh and (spids is null or m.spid = any (spids))
              union all
              select m.dj_sn, m.spid, m.hw, m.GuidPiCi, m.pihao from pdmx m
              where m.djbh = book_of_lines.djbh and (spids is null or m.spid = any (spids))) l
        left join Store_pihao_pici b on b.GuidPiCi = l.GuidPiCi),
    lots as (
        select distinct on (b.GuidPiCi) l.dj_sn, b.GuidPiCi, b.shl, b.cost
        from lines l join batches_left b on (b.hw, b.spid, b.pihao) = (l.hw, l.spid, l.pihao)
        where spids is null or b.spid = any (spids)
        order by b.GuidPiCi, l.GuidPiCi = b.GuidPiCi desc, l.dj_sn)
    select l.dj_sn, l.pihao, coalesce(sum(o.shl), 0), coalesce(round(sum(o.shl * o.cost), 2), 0),
           round(coalesce(sum(o.shl * o.cost) / nullif(sum(o.shl), 0), max(o.cost)), 5),
           coalesce((select max(k.plh) from splsk k where k.spid = l.spid), '0'),
           nextval('look_serial')
    from lines l left join lots o on o.dj_sn = l.dj_sn
    group by l.dj_sn, l.pihao, l.spid;
$$;
