-- Rows that came with the program follow the new one, and go with it, unless the shop has changed or deleted them. What
-- a role may do stays. In a new database they are only noted, to tell the two apart later.
create table if not exists installed_rows (tab text, key text, content text, primary key (tab, key));
comment on table installed_rows is 'fingerprints of the rows as the program brought them';

-- A table's columns as lists for the statements below. What a row says is its values that aren't the default, so that a
-- new column changes nothing. Columns that fill themselves (running numbers as key, random ids, times) don't count. A
-- row is known by its primary key, or by all that it says when the key fills itself.
-- Width and place of a list's column are the user's: where he has changed them they stay, and the rest of the row
-- follows all the same. So such a row has two fingerprints with an asterisk between them; older programs noted `whole`
-- for it.
create temp view followed as
with columns as (
    select c.oid, c.relname as tab, a.attname as col, a.attnum = any (k.conkey) as in_key,
           a.attidentity <> '' and a.attnum = any (k.conkey)
               or coalesce(pg_get_expr(d.adbin, d.adrelid) ~* 'random|now\(|clock_|current_|localtime',
                           false) as fills_itself,
           a.attname in ('columnwidth', 'gridwidth', 'rowid', 'disporder', 'displayorder')
               and exists (select from pg_attribute w where w.attrelid = c.oid
                           and w.attname in ('columnwidth', 'gridwidth')) as is_users,
           format('%L || nullif(%I, %s)::text', a.attname || '=', a.attname,
               coalesce(pg_get_expr(d.adbin, d.adrelid), 'null')) as said
    from pg_class c
    join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
    join pg_constraint k on k.conrelid = c.oid and k.contype = 'p'
    left join pg_attrdef d on (d.adrelid, d.adnum) = (a.attrelid, a.attnum)
    where c.relkind = 'r' and c.relnamespace = coalesce(to_regnamespace('fresh'), 'public'::regnamespace)
      and c.relname not like 'installed\_%')
select oid::regclass as source, tab,
       string_agg(quote_ident(col), ', ') filter (where not (in_key and fills_itself)) as cols,
       string_agg(format('%I = new.%1$I', col), ', ') filter (where not fills_itself and not is_users)
           || coalesce(', ' || string_agg(format('%1$I = case when came.content in (now._content, now._whole)
                                                              then new.%1$I else old.%1$I end', col), ', ')
                               filter (where is_users), '') as changes,
       format('md5(concat_ws(e''\t'', %s))', case when bool_or(in_key and fills_itself)
           then string_agg(said, ', ' order by col) filter (where not fills_itself)
           else string_agg(said, ', ' order by col) filter (where in_key) end) as key,
       format('md5(concat_ws(e''\t'', %s))', string_agg(said, ', '
                                                        order by col) filter (where not fills_itself and not is_users))
           || case when bool_or(is_users)
                   then format(' || ''*'' || md5(concat_ws(e''\t'', %s))',
                               string_agg(said, ', ' order by col) filter (where is_users)) else '' end as content,
       format('md5(concat_ws(e''\t'', %s))', string_agg(said, ', '
                                                        order by col) filter (where not fills_itself)) as whole
from columns group by oid, tab;

do $$
declare
    t record;
    filled boolean;
    is_unchanged constant text := $c$(split_part(now._content, '*', 1) = split_part(came.content, '*', 1)
                                     or now._content like '%*%' and came.content not like '%*%')$c$;
begin
    for t in select * from followed loop
        execute format('select exists (select from %s)', t.source) into filled;
        continue when not filled;
        if to_regnamespace('fresh') is not null then
            execute format($f$
                update public.%1$I old set %3$s
                from (select *, %4$s as _key, %5$s as _content from %2$s) new
                join (select ctid as _at, %4$s as _key, %5$s as _content, %6$s as _whole from public.%1$I) now
                    using (_key)
                join installed_rows came on (came.tab, came.key) = (%1$L, _key)
                where old.ctid = _at and new._content <> came.content and %7$s
                $f$, t.tab, t.source, t.changes, t.key, t.content, t.whole, is_unchanged);
            if t.tab not in ('s_quanxian_functionlist', 's_permissionmenu', 's_permissionlist_gnbh_caozuo') then
                execute format($f$
                    delete from public.%1$I old
                    using (select ctid as _at, %3$s as _key, %4$s as _content from public.%1$I) now
                    join installed_rows came on (came.tab, came.key) = (%1$L, _key)
                    where old.ctid = _at and _key not in (select %3$s from %2$s) and %5$s
                    $f$, t.tab, t.source, t.key, t.content, is_unchanged);
            end if;
            execute format($f$
                insert into public.%1$I (%3$s)
                select %3$s from (select *, %4$s as _key from %2$s) new
                where not exists (select from installed_rows came where (came.tab, came.key) = (%1$L, _key))
                  and _key not in (select %4$s from public.%1$I)
                on conflict do nothing
                $f$, t.tab, t.source, t.cols, t.key);
        end if;
        execute format('delete from installed_rows came where came.tab = %L and came.key not in (select %s from %s)',
                       t.tab, t.key, t.source);
        execute format($f$
            insert into installed_rows select distinct on (2) %L, %s, %s from %s
            on conflict (tab, key) do update set content = excluded.content
            $f$, t.tab, t.key, t.content, t.source);
    end loop;
end $$;
