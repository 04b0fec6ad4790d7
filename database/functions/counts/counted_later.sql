-- The counted lines of a sheet at which somebody has looked again since, for another count that is posted or being posted: what that one
-- says is known better. Lines that don't say when they were counted stand.
create or replace function counted_later(djbh text, spids text[] default null) returns setof integer
language sql stable set enable_nestloop = off as $$
    with mine as materialized (
        select l.* from (
            select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at from Base_PanDian_New_mx m where m.IsNo_PanDian = '是'
            union all
            select m.djbh, m.dj_sn, m.hw, m.spid, m.GuidPiCi, m.pihao, m.counted_at from pdmx m where m.pdbz = '是') l
        where l.djbh = counted_later.djbh and l.counted_at > 0 and (spids is null or l.spid = any (spids)))
    select distinct m.dj_sn
    from mine m
    join posted_looks((select min(f.counted_at) from mine f), spids) l
      on (l.hw, l.spid) = (m.hw, m.spid) and (l.GuidPiCi = m.GuidPiCi or l.pihao = m.pihao) and l.counted_at > m.counted_at
    where l.djbh <> m.djbh;
$$;
