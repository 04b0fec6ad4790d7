-- The counted lines of a sheet at which somebody has looked again since, for another sheet or document that is posted or being posted.
-- What these say is known better.
create or replace function counted_later(djbh text, spids text[] default null) returns setof integer
language sql stable set enable_nestloop = off as $$
    with line as (
        select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at from Base_PanDian_New_mx m where m.IsNo_PanDian = '是'
        union all
        select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at from pdmx m where m.pdbz = '是'
        union all
        select y.djbh, y.dj_sn, coalesce(nullif(y.hw, ''), c.hw), y.spid, y.GuidPiCi, y.pihao,
               extract(epoch from cast(y.LastModifyDateTime as timestamptz)) * 1000000
        from ywmxk y join cwk c using (djbh) where y.djbh like 'CPD%' and y.is_chonghong = '否'),
    mine as materialized (select * from line l where l.djbh = counted_later.djbh and (spids is null or l.spid = any (spids))),
    booked as materialized (
        select c.djbh from cwk c where c.djbs = 'CPD'
        union
        select h.djbh from Base_PanDian_New_hz h where h.is_zx = '否' and is_being_posted(h.djbh))
    select distinct m.dj_sn
    from mine m
    join line l on (l.hw, l.spid) = (m.hw, m.spid) and (l.GuidPiCi = m.GuidPiCi or l.pihao = m.pihao) and l.counted_at > m.counted_at
    join booked b on b.djbh = l.djbh
    where l.djbh <> m.djbh and l.counted_at > (select min(f.counted_at) from mine f);
$$;
