-- The sales ranking of a period, by amount, quantity or margin. The window reads it on the same connection, from a
-- table that nobody else sees. What later receipts and prices say of goods sold before counts, too.
create or replace function SPQuery_spxsphb(BeginDate text, EndDate text, bm text default '',
                                           SortFieldName text default 'xshe', ParamValue text default '',
                                           fdbs text default '', mkbh text default 'A') returns void
language plpgsql set work_mem = '64MB' as $$
declare
    department constant text := coalesce(bm, '');
begin
    if SortFieldName not in ('xshe', 'xsshl', 'ml') then
        perform refuse(1, format('不能按“%s”排序，请选择销售额、销售数量或销售毛利', SortFieldName));
    end if;
    if to_regclass('pg_temp.xs_spxsphb') is null then
        create temp table xs_spxsphb (like xs_spxsphb);
    else
        truncate xs_spxsphb;
    end if;
    insert into xs_spxsphb (pid, RowID, spid, spbh, spmch, shpgg, dw, shengccj, shpchd, xsshl, xshe, chkje, ml, mll)
    select pg_backend_pid(), row_number() over (order by case SortFieldName when 'xshe' then s.xshe
                                                              when 'xsshl' then s.xsshl else s.ml end desc, g.spbh),
           g.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shengccj, g.shpchd, s.xsshl, s.xshe, s.chkje, s.ml,
           coalesce(round(s.ml * 100 / nullif(s.xshe, 0), 2), 0)
    from (select k.spid, sum(k.chkshl) as xsshl, sum(k.xshe) as xshe, sum(c.cost) as chkje, sum(k.xshe - c.cost) as ml
          from splsk k
          cross join lateral (select left(k.djbh, 3) in (select t.djbs from trades t where t.side = 'yshye') as is_sale) t
          cross join lateral (select case when t.is_sale or department = '' then k.chkje
                                          when k.chkshl = 0 and k.chkje <> 0 then corrected_by(k, department)
                                          end as cost) c
          where k.rq between left(BeginDate, 10) and left(EndDate, 10)
            and case when t.is_sale
                     then department = '' or k.bm = department
                          or k.bm = '' and k.djbh in (select m.djbh from retmast m where m.bm = department) -- older ones
                     else k.chkshl = 0 and k.chkje <> 0 and c.cost <> 0 end
          group by k.spid) s
    join spkfk g on g.spid = s.spid
    where is_found(g, coalesce(ParamValue, ''))
      and (s.xsshl, s.xshe, s.chkje, s.ml) <> (0, 0, 0, 0); -- else all of it has come back
end $$;
