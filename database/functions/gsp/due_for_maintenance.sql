-- Stock by batch number that is to be looked after at a location: 重点养护 every month, together with what expires within
-- 180 days, 常规养护 every three months. Without a location a batch that is due anywhere is looked after everywhere.
create or replace function due_for_maintenance(way text, huowname text, day text) returns setof gsp_stock
language sql stable as $$
    with stock as (
        select s.* from gsp_stock s
        where (due_for_maintenance.huowname = '' or s.huowname = due_for_maintenance.huowname)
          and (s.yp_yhfs = way
               or way = '重点养护' and s.yp_yhfs = '常规养护' and s.expiry <> ''
                 and s.expiry <= to_char(cast(day as date) + 180, 'yyyy-mm-dd'))
    ), due as (
        select s.spid, s.pihao from stock s
        where not exists (select from gsp_maintained m
                          where m.spid = s.spid and m.pihao = s.pihao and m.huowname in ('', s.huowname)
                            and m.hwlx in ('', s.hwlx)
                            and cast(nullif(m.rq, '') as date) + case way when '重点养护' then interval '1 month'
                                                                      else interval '3 months' end > cast(day as date))
    )
    select s.* from stock s where (s.spid, s.pihao) in (select d.spid, d.pihao from due d);
$$;
