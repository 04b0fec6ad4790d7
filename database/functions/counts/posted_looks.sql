-- At what people have looked since a moment for the counts that are in the books: on documents, and on sheets that are posted or being
-- posted.
create or replace function posted_looks(since bigint, spids text[] default null)
returns table (djbh text, spid text, hw text, GuidPiCi text, pihao text, counted_at bigint)
language sql stable set enable_nestloop = off as $$
    with booked as materialized (
        select c.djbh from cwk c where c.djbs = 'CPD'
        union
        select h.djbh from Base_PanDian_New_hz h where h.is_zx = '否' and is_being_posted(h.djbh))
    select l.*
    from (select m.djbh, m.spid, m.hw, m.GuidPiCi, m.pihao, m.counted_at from Base_PanDian_New_mx m where m.IsNo_PanDian = '是'
          union all
          select m.djbh, m.spid, m.hw, m.GuidPiCi, m.pihao, m.counted_at from pdmx m where m.pdbz = '是'
          union all
          select y.djbh, y.spid, y.hw, y.GuidPiCi, y.pihao, y.counted_at from ywmxk y where y.djbh like 'CPD%') l
    join booked b using (djbh)
    where l.counted_at > since and (spids is null or l.spid = any (spids));
$$;
