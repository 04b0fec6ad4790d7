-- What each line of a submitted bill earns in points: what was paid for it, but not with points, times the multiplier of
-- the highest rule that fits its goods. On points days the other column of the rules counts. Without a rule a yuan is a
-- point.
create or replace function earned_points(lshh text, rq text) returns table (plh integer, points numeric)
language sql stable as $$
    select l.plh, round((l.sshje - l.yhje) * coalesce(rule.points, 1) * part.earning, 4)
    from pos_mxls l
    join spkfk g on g.spid = l.spid
    cross join (select earning_part(earned_points.lshh) as earning) part
    cross join (select exists (select from CuXiao_jfr d, cast(rq as date) sold
                               where d.jfr = case d.youxj when 1 then extract(day from sold)
                                                          when 2 then extract(isodow from sold) end) as today) day
    left join lateral (
        select case when day.today then r.jfbs_jfr else r.jfbs_fjfr end as points
        from (select u.youxj, u.jfbs_jfr, u.jfbs_fjfr from CuXiao_jfbs_Rule u
              where case u.youxj when 5 then g.is_tjsp = '是' when 4 then false
                         when 2 then g.gsp_yshshx = nullif(u.QueryCondition, '')
                    when 3 then u.QueryCondition ~ '^\d+(\.\d+)?$'
                                and (g.lshj - g.hshjj) * 100 < g.lshj * cast(u.QueryCondition as numeric)
                    else true end
              union all select 4, own.jfbs_jfr, own.jfbs_fjfr from CuXiao_jfbs_zdyspmx own where own.spid = g.spid) r
        order by r.youxj desc limit 1) rule on true
    where l.lshh = earned_points.lshh;
$$;
