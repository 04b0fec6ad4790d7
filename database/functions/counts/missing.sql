-- What is missing of some goods on the shelves that a count has looked at, line by line: what the books said then, less
-- what was there, less what counts have booked since. Where somebody has looked again for a count that is in the books,
-- this one has nothing to say. A line means its batch, whatever number that goes by now, and the first one with a
-- number also the other batches with it. When several lines have one number, the first one tells what is missing of all
-- of them: nobody can tell their boxes apart.
create or replace function missing(djbh text, spids text[])
returns table (dj_sn integer, spid text, hw text, GuidPiCi text, pihao text, shpshl numeric, chbdj numeric,
               counted_at bigint, psshl numeric, psje numeric, outdated boolean)
language sql stable as $$
    with lines as materialized (
        select l.*, n.number, row_number() over (alike order by l.dj_sn) as place,
               array_agg(l.GuidPiCi) over alike as batches
        from looks l left join Store_pihao_pici b using (GuidPiCi)
        cross join lateral (select coalesce(b.pihao, l.pihao) as number) n
        where l.djbh = missing.djbh and l.spid = any (spids)
        window alike as (partition by l.spid, l.hw, n.number)),
    judged as materialized (
        select l.*, exists (
                   select from looks o
                   where (o.spid, o.hw) = (l.spid, l.hw) and o.psshl is not null and o.djbh <> l.djbh
                     and o.counted_at > l.counted_at and l.counted_at > 0
                     and (o.GuidPiCi = nullif(l.GuidPiCi, '')
                          or batch_number(o.GuidPiCi, o.pihao) = l.number)) as outdated,
               l.zhmshl - l.shpshl - coalesce((
                   select sum(k.chkshl) from splsk k
                   where k.djbs = 'CPD' and k.spid = l.spid and k.plh > l.plh and l.plh <> '' and k.hw = l.hw
                     and k.djbh <> l.djbh
                     and (k.GuidPiCi = nullif(l.GuidPiCi, '')
                          or l.place = 1 and k.GuidPiCi <> all (l.batches)
                            and batch_number(k.GuidPiCi, k.pihao) = l.number)), 0) as less
        from lines l),
    summed as (
        select j.*, coalesce(j.psshl, case when j.place
                                           = 1 then sum(j.less) filter (where not j.outdated) over (partition by j.spid,
                                                   j.hw, j.number) end, 0) as all_less
        from judged j)
    select s.dj_sn, s.spid, s.hw, s.GuidPiCi, s.number, s.shpshl, s.chbdj, s.counted_at, s.all_less,
           round(s.all_less * s.chbdj, 2), s.outdated
    from summed s;
$$;
