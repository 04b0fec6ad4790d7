-- What a document takes out of stock altogether, by batch, or by batch number where the batch isn't known. Counts
-- aren't asked: they say what is there.
create or replace function goods_leaving(rule S_BillPosting, head jsonb, lines tmp_dj_line[])
returns table (spid text, place text, batch text, pihao text, quantity numeric)
language sql stable as $$
    select l.spid, coalesce(nullif(l.hw, ''), nullif(l.dchw, ''), head ->> 'dchw', head ->> 'hw', ''),
           coalesce(l.GuidPiCi, ''),
           case when coalesce(l.GuidPiCi, '') = '' then coalesce(l.pihao, '') else '' end, sum(leaving(rule, l))
    from unnest(lines) l
    where rule.takes <> 'count' and (rule.takes <> '' or rule.movement not in ('none', 'price', 'cost', 'points'))
    group by 1, 2, 3, 4
    having sum(leaving(rule, l)) > 0
    order by 1, 2, 3, 4;
$$;
