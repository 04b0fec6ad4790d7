-- Another batch that holds enough for a line of an open bill when its own doesn't, what expires first before the others. What
-- the bill's other lines take is gone.
create or replace function fuller_batch(lshh text, plh integer, spid text, shl numeric, batch text)
returns table (GuidPiCi text, hw text, pihao text, sxrq text)
language sql stable as $$
    with lots as (
        select b.*, b.shl - coalesce((select sum(t.shl) from tmp_pos_mxls t
                                      where (t.lshh, t.GuidPiCi) = (fuller_batch.lshh, b.GuidPiCi) and t.plh <> fuller_batch.plh), 0) as free
        from usable_batches('till', fuller_batch.spid) b)
    select l.GuidPiCi, l.hw, l.pihao, l.sxrq from lots l
    where l.free >= fuller_batch.shl and not exists (select from lots h where h.GuidPiCi = batch and h.free >= fuller_batch.shl)
    order by nullif(expiry_day(l.sxrq), ''), l.rq limit 1;
$$;
