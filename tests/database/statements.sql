-- Runs every statement that the database keeps for the client, all parameters empty, and shows those that fail.
-- What is typed into a box for numbers may also be 12.5.
create temp table kept (place text, statement text);
insert into kept select 'zl_sel_fa ' || fangabh, zdysqls from zl_sel_fa;
insert into kept select 'S_Info_FieldValueCustomSQL ' || FieldName, zdysqls from S_Info_FieldValueCustomSQL;
insert into kept select 'djselefa ' || fangabh, s
from djselefa, unnest(array[sql_text, m_sql, d_sql] || string_to_array(delete_sql, '->>')) s;
insert into kept select 'dj_shgl ' || shenhid, s from dj_shgl, unnest(array[tt_sql_z, tt_sql_f, mx_sql_z, mx_sql_f]) s;
insert into kept select 'dj_shanchu_fa ' || fangabh, s
from dj_shanchu_fa, unnest(array[tt_sql_z, tt_sql_f, mx_sql_z, mx_sql_f, sql_back, sql_unback]) s;
insert into kept select 'djlxfa ' || djlx, s from djlxfa, unnest(array[rv_hz_sql, rv_mx_sql]) s;
insert into kept select 'queryset ' || queryid, s from queryset, unnest(array[zdysqls, zcxsqls]) s;
insert into kept
select 'kbxtable ' || k.djlx || ' ' || k.fieldname,
       format('select %s from tmp_dj_%s%s where gzid = :gzid', k.expcontent, d.djbs, d.djlx)
from kbxtable k join djlxfa d on d.djlx = k.djlx
where k.expcontent <> '' and d.rv_hz_sql <> '' and d.djbs not in ('XSJ', 'JHJ');

create temp table failed (place text, message text, statement text);
do $$
declare
    name constant text := '(?<!:):([A-Za-z_][A-Za-z0-9_.]*)';
    numbers constant text[] := array(select paraid from queryfmx where fieldname in ('yujts', 'mll', 'fdv'));
    each record;
    numbered text;
    names text[];
begin
    for each in select k.*, typed from kept k, unnest(array['', '12.5']) typed where k.statement <> '' loop
        begin
            numbered := each.statement;
            names := array(select m[1] from regexp_matches(numbered, name, 'g') m);
            continue when each.typed <> '' and not names && numbers;
            for n in 1 .. cardinality(names) loop
                numbered := regexp_replace(numbered, name, '$' || n);
            end loop;
            execute 'prepare kept_statement as ' || numbered;
            execute 'execute kept_statement' || coalesce((
                select '(' || string_agg(quote_literal(case when n = any (numbers) then each.typed else '' end), ', ') || ')'
                from unnest(names) n), '');
        exception when sqlstate 'RF001' then       -- nothing has this number
            null;
        when others then
            insert into failed values (each.place, sqlerrm, each.statement);
        end;
        deallocate all;
    end loop;
end $$;
select * from failed;
