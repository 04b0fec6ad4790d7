-- The counted lines of a sheet at which somebody has looked again since, for another sheet that is posted or being posted, or for a
-- document: what these say is known better. A document has looked when it was posted, as the ledger's order tells. Lines that don't
-- say when they were counted stand.
create or replace function counted_later(djbh text, spids text[] default null) returns setof integer
language sql stable set enable_nestloop = off as $$
    with line as (
        select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at, m.plh from Base_PanDian_New_mx m where m.IsNo_PanDian = '是'
        union all
        select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at, m.plh from pdmx m where m.pdbz = '是'),
    mine as materialized (select * from line l where l.djbh = counted_later.djbh and l.counted_at > 0 and (spids is null or l.spid = any (spids))),
    booked as materialized (
        select c.djbh from cwk c where c.djbs = 'CPD'
        union
        select h.djbh from Base_PanDian_New_hz h where h.is_zx = '否' and is_being_posted(h.djbh))
    select m.dj_sn
    from mine m
    join line l on (l.hw, l.spid) = (m.hw, m.spid) and (l.GuidPiCi = m.GuidPiCi or l.pihao = m.pihao) and l.counted_at > m.counted_at
    join booked b on b.djbh = l.djbh
    where l.djbh <> m.djbh and l.counted_at > (select min(f.counted_at) from mine f)
    union
    select m.dj_sn
    from mine m
    join splsk k on (k.hw, k.spid) = (m.hw, m.spid) and (k.GuidPiCi = m.GuidPiCi or k.pihao = m.pihao) and k.plh > m.plh
    join ywmxk y on (y.djbh, y.dj_sn) = (k.djbh, k.dj_sn) and y.is_chonghong = '否'
    where k.djbh like 'CPD%' and y.djbh like 'CPD%' and m.plh <> '';
$$;
