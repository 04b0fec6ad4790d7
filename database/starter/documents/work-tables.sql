-- The tables that hold what the definitions name: the lines of open documents, one table a type, and the drafts.
-- Settlements (XSJ, JHJ) have a window of their own, without drafts.
do $$
declare
    type record;
begin
    for type in
        select d.djbs || d.djlx as name, d.runtitle as title,
               coalesce(string_agg(format(', %I %s default %s', a.attname, format_type(a.atttypid, a.atttypmod),
                                          pg_get_expr(v.adbin, v.adrelid)), '' order by m.displayorder)
                                        filter (where m.fieldname is not null), '') as columns
        from djlxfa d
        left join mxtable m on m.djlx = d.djlx
        left join pg_attribute a on a.attrelid = 'tmp_dj_line'::regclass and a.attname = lower(m.fieldname)
        left join pg_attrdef v on (v.adrelid, v.adnum) = (a.attrelid, a.attnum)
        where d.rv_hz_sql <> '' and d.djbs not in ('XSJ', 'JHJ')
        group by d.djlx
    loop
        execute format('create table if not exists tmp_dj_%s (gzid text, dj_sn integer, dj_sort integer default 0,'
                       ' clientid text default '''', RowGuid text default ''{'' || upper(gen_random_uuid()::text) || ''}''%s,'
                       ' primary key (gzid, dj_sn))',
                       type.name, type.columns);
        execute format('comment on table tmp_dj_%s is %L', type.name, 'Lines of the open documents: ' || type.title);
    end loop;
end $$;

do $$
declare
    box record;
begin
    for box in select distinct case when d.mxactive = 'Y' then 'caogaohz' else 'caogaohz_djgsp' end as drafts,
                               lower(k.fieldname) as name
               from kbxtable k join djlxfa d on d.djlx = k.djlx
               where d.rv_hz_sql <> '' and d.djbs not in ('XSJ', 'JHJ') order by 1, 2 loop
        execute format('alter table %I add column if not exists %I text default ''''', box.drafts, box.name);
    end loop;
end $$;
