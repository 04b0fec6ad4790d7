-- What the ledger rows of a closing moved, by goods, and by location if asked. There, what moves away to
-- another place counts as an issue; for the goods as a whole it is no movement. shl and je are what was there after the
-- last one. Cost without goods corrects what earlier sales have cost.
create or replace function closed_movements(jzhh text, by_place boolean)
returns table (hw text, spid text, rk numeric, rkje numeric, cg numeric, cgje numeric, ck numeric, ckje numeric,
               xs numeric, xscb numeric, xse numeric, xsml numeric, shl numeric, je numeric)
language sql stable as $$
    select case when by_place then s.hw else '' end, s.spid,
           sum(s.rkshl) filter (where not k.away), sum(s.rkje) filter (where not k.away),
           sum(s.rkshl) filter (where t.side = 'yfye'), sum(s.rkje) filter (where t.side = 'yfye'),
           sum(s.chkshl - case when k.away then s.rkshl else 0 end),
           sum(s.chkje - case when k.away then s.rkje else 0 end),
           sum(s.chkshl) filter (where k.sold), sum(s.chkje) filter (where k.sold), sum(s.xshe) filter (where k.sold),
           sum(s.ml) filter (where k.sold),
           (array_agg(case when by_place then s.hwjcsh else s.jcshl end order by s.plh desc))[1],
           (array_agg(case when by_place then s.hwjcer else s.jcje end order by s.plh desc))[1]
    from splsk s
    left join trades t on t.djbs = left(s.djbh, 3)
    cross join lateral (select by_place and s.rkshl < 0
                               and left(s.djbh, 3) not in (select b.djbs from S_BillPosting b
                                                           where b.movement = 'receipt') as away,
                               t.side = 'yshye' or s.chkshl = 0 as sold) k
    where s.jzhh = closed_movements.jzhh and s.yjzh = '是'
    group by 1, 2;
$$;
