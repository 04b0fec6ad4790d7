-- What the lines of a submitted bill are worth in points: what was paid for each times the multiplier of the highest
-- rule that fits its goods. On points days the other column of the rules counts. Without a rule a yuan is a point. A
-- refund weighs what the same goods weighed when they were sold.
create or replace function points_weight(lshh text, rq text) returns numeric
language sql stable as $$
    select coalesce(sum(l.sshje * coalesce(rule.points, 1)), 0)
    from (select w.spid, coalesce(sold.paid * w.shl / sold.shl, w.sshje - w.yhje) as sshje
          from pos_mxls w
          left join lateral (select s.sshje - s.yhje as paid, s.shl from retmast m join retmxls s on s.lshh = m.lshh
                             where w.sale_xiaoph <> '' and m.xiaoph = w.sale_xiaoph and s.plh = w.sale_plh) sold on true
          where w.lshh = points_weight.lshh
          union all select p.spid, p.sshje - p.yhje from retmxls p where p.lshh = points_weight.lshh) l
    join spkfk g on g.spid = l.spid
    cross join (select exists (select from CuXiao_jfr d, cast(rq as date) sold
                               where d.jfr = case d.youxj when 1 then extract(day from sold)
                                                          when 2 then extract(isodow from sold) end) as today) day
    left join lateral (
        select case when day.today then r.jfbs_jfr else r.jfbs_fjfr end as points
        from (select u.youxj, u.jfbs_jfr, u.jfbs_fjfr from CuXiao_jfbs_Rule u
              where case u.youxj when 5 then g.is_tjsp = '是' when 4 then false
                         when 2 then g.gsp_yshshx = u.QueryCondition
                    when 3 then u.QueryCondition ~ '^\d+(\.\d+)?$'
                                and (g.lshj - g.hshjj) * 100 < g.lshj * cast(u.QueryCondition as numeric)
                    else true end
              union all select 4, own.jfbs_jfr, own.jfbs_fjfr from CuXiao_jfbs_zdyspmx own where own.spid = g.spid) r
        order by r.youxj desc limit 1) rule on true;
$$;
