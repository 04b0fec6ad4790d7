-- What the lines of a submitted bill are worth in points: each amount times the multiplier of the highest rule that fits
-- its goods. On points days the other column of the rules counts. Without a rule a yuan is a point.
create or replace function points_weight(lshh text, rq text) returns numeric
language sql stable as $$
    select coalesce(sum(l.sshje * coalesce(rule.points, 1)), 0)
    from (select w.spid, w.sshje from pos_mxls w where w.lshh = points_weight.lshh
          union all select p.spid, p.sshje from retmxls p where p.lshh = points_weight.lshh) l
    join spkfk g on g.spid = l.spid
    cross join lateral (select exists (
        select from CuXiao_jfr d where (d.youxj, d.jfr) in ((1, extract(day from cast(rq as date))), (2, extract(isodow from cast(rq as date))))) as today) day
    left join lateral (
        select case when day.today then r.jfbs_jfr else r.jfbs_fjfr end as points
        from (select u.youxj, u.jfbs_jfr, u.jfbs_fjfr from CuXiao_jfbs_Rule u
              where case u.youxj when 5 then g.is_tjsp = '是' when 4 then false when 2 then g.gsp_yshshx = u.QueryCondition
                    when 3 then u.QueryCondition ~ '^\d+(\.\d+)?$'
                                and (g.lshj - g.hshjj) * 100 < g.lshj * cast(u.QueryCondition as numeric)
                    else true end
              union all select 4, own.jfbs_jfr, own.jfbs_fjfr from CuXiao_jfbs_zdyspmx own where own.spid = g.spid) r
        order by r.youxj desc limit 1) rule on true;
$$;
