-- Brings the tables of `public` in line with those of the schema `fresh`, as far as the schema's own scripts can't.
-- Whatever holds no row and may stand in their way is dropped: the scripts make it again.
create temp view columns as
select n.nspname as schema, c.relname as tab, a.attname as col, a.attnum as place, a.attidentity <> '' as counted,
       replace(format_type(a.atttypid, a.atttypmod), 'fresh.', '') as type, t.typcategory = 'N' as is_number,
       replace(pg_get_expr(d.adbin, d.adrelid), 'fresh.', '') as fallback
from pg_attribute a
join pg_class c on c.oid = a.attrelid and c.relkind = 'r'
join pg_namespace n on n.oid = c.relnamespace
join pg_type t on t.oid = a.atttypid
left join pg_attrdef d on (d.adrelid, d.adnum) = (a.attrelid, a.attnum)
where a.attnum > 0 and not a.attisdropped;

-- The shop's own views would go with those that they are made of, or stand in the way: complete.sql makes them again,
-- and gives back who may read the others.
create table fresh.views_before as
select c.relname as name, case c.relkind when 'm' then 'materialized view' else 'view' end as kind,
       pg_get_viewdef(c.oid) as definition,
       array(select pg_get_indexdef(i.indexrelid) from pg_index i where i.indrelid = c.oid) as indexes, c.oid as place,
       c.relacl as rights, not exists (select from pg_class n where n.relnamespace = 'fresh'::regnamespace
                   and n.relname = c.relname) as is_shops,
       pg_has_role(c.relowner, 'usage') as is_ours
from pg_class c
where c.relnamespace = 'public'::regnamespace and c.relkind in ('v', 'm')
  and not exists (select from pg_depend e where e.objid = c.oid and e.deptype = 'e'); -- an extension's

create temp view steps as
-- A table that a view replaces keeps its rows, if it has any, under another name.
select 0 as step, 0 as place,
       case when query_to_xml(format('select from %I limit 1', t.tablename), false, true,
                              '')::text = '' then format('drop table %I cascade', t.tablename)
            else format('alter table %I rename to %I', t.tablename, t.tablename || '_before') end as statement
from pg_tables t join pg_views v on v.viewname = t.tablename
where (t.schemaname, v.schemaname) = ('public', 'fresh')
union all
-- Views and row types always; functions when their inputs or outputs differ.
select 1, 0, format('drop view if exists %I cascade', viewname)
from pg_views where schemaname = 'fresh'
union all
select 1, 0, format('drop %s if exists %I cascade', kind, name) from fresh.views_before where is_shops and is_ours
union all
select 1, 0, format('drop type if exists %I cascade', relname)
from pg_class where relnamespace = 'fresh'::regnamespace and relkind = 'c'
union all
select 2, 0, format('drop routine if exists %s cascade', old.oid::regprocedure)
from pg_proc old
where pronamespace = 'public'::regnamespace
  and proname in (select proname from pg_proc where pronamespace = 'fresh'::regnamespace)
  and not exists (
    select from pg_proc new
    where pronamespace = 'fresh'::regnamespace and new.proname = old.proname
      and replace(pg_get_function_arguments(new.oid) || ' ' || pg_get_function_result(new.oid), 'fresh.', '')
        = pg_get_function_arguments(old.oid) || ' ' || pg_get_function_result(old.oid))
union all
-- A column that a trigger names keeps its type.
select 3, 0, format('drop trigger if exists %I on %I', old.tgname, t.relname)
from pg_trigger old
join pg_class t on t.oid = old.tgrelid and t.relnamespace = 'public'::regnamespace
join pg_class nt on nt.relname = t.relname and nt.relnamespace = 'fresh'::regnamespace
join pg_trigger new on new.tgrelid = nt.oid and new.tgname = old.tgname
where not old.tgisinternal
union all
-- Constraints and indexes that differ.
select 3, 0, format('alter table %I drop constraint %I cascade', t.relname, old.conname)
from pg_constraint old
join pg_class t on t.oid = old.conrelid and t.relnamespace = 'public'::regnamespace
join pg_class nt on nt.relname = t.relname and nt.relnamespace = 'fresh'::regnamespace
join pg_constraint new on new.conrelid = nt.oid and new.conname = old.conname
where replace(pg_get_constraintdef(new.oid), 'fresh.', '') <> pg_get_constraintdef(old.oid)
union all
select 3, 0, format('drop index if exists %I', old.indexname)
from pg_indexes old join pg_indexes new using (indexname)
where (old.schemaname, new.schemaname) = ('public', 'fresh')
  and replace(new.indexdef, ' fresh.', ' ') <> replace(old.indexdef, ' public.', ' ')
  and not exists (select from pg_constraint where conname = indexname)
union all
-- Kinds of numbers, without their rules yet: what is in the tables stays. The schema's scripts bring the rules.
select 3, 0, format('alter domain %I drop constraint %I', t.typname, c.conname)
from pg_constraint c join pg_type t on t.oid = c.contypid
where t.typnamespace = 'public'::regnamespace
union all
select 3, 0, format('create domain %I as %s', new.typname, format_type(new.typbasetype, new.typtypmod))
from pg_type new
where new.typtype = 'd' and new.typnamespace = 'fresh'::regnamespace
  and not exists (select from pg_type old where old.typname = new.typname and old.typnamespace = 'public'::regnamespace)
union all
select 4, new.place, format('alter table %I add column %I %s %s', tab, col, new.type,
    case when new.counted then 'generated by default as identity' else 'default ' || new.fallback end)
from columns new
where schema = 'fresh' and tab in (select tab from columns where schema = 'public')
  and not exists (select from columns old where (old.schema, old.tab, old.col) = ('public', new.tab, new.col))
union all
-- An empty text has no other type: it becomes null. Numbers stay as they are, and a big table isn't written anew, or
-- else once.
select 5, 0, format('alter table %I %s', tab, string_agg(
    format('alter column %I drop default, alter column %1$I type %s', col, new.type)
    || case when old.is_number and new.is_number then ''
            else format(' using nullif(%I::text, '''')::%s', col, new.type) end, ', '))
from columns old join columns new using (tab, col)
where (old.schema, new.schema) = ('public', 'fresh') and new.type <> old.type
group by tab
union all
select 6, 0, format('alter table %I alter column %I %s', tab, col,
                    coalesce('set default ' || new.fallback, 'drop default'))
from columns old join columns new using (tab, col)
where (old.schema, new.schema) = ('public', 'fresh') and not new.counted
  and (new.fallback is distinct from old.fallback or new.type <> old.type)
union all
-- Digits that older programs let in are rounded once, as the ledger has done.
select 7, 0, format('update %I set %s where %s', tab, string_agg(format('%I = round(%1$I, 2)', col), ', '),
                    string_agg(format('%I <> round(%1$I, 2)', col), ' or '))
from columns old join columns new using (tab, col)
where (old.schema, new.schema) = ('public', 'fresh') and new.type in ('quantity', 'counted', 'wanted', 'amount', 'wage')
  and old.type <> new.type
group by tab;

do $$
declare
    statement text;
begin
    for statement in select s.statement from steps s order by step, place loop
        execute statement;
    end loop;
end $$;
