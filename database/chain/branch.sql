-- What a branch sends to its head office: all letters to other shops; and what it gets.
-- Runs again after an update, and after a backup was read back, whose tables are new ones.
\set ON_ERROR_STOP on
create extension if not exists dblink;
-- A line that begins before the head office has prepared it never works.
select dblink_exec(:'head', format($$ do $do$ begin
    if not exists (select from pg_publication where pubname = %L) then
        raise exception 'the head office sends this branch nothing yet: run head-office.sql there first';
    end if;
end $do$ $$, 'to_' || lower(own_branch())));
grant usage on schema public to chain;
grant select on spkfk, mchk, Chain_Letters to chain;
select 'create publication requests' where not exists (select from pg_publication where pubname = 'requests') \gexec
alter publication requests set (publish = 'insert');
select format('alter publication requests
               set table Chain_Letters (id, serial, sender, receiver, kind, djbh, content, written)
               where (receiver <> %L)', own_branch()) \gexec

select own_branch() as branch, lower(own_branch()) || '_goods' as line, lower(own_branch()) || '_deliveries' as older,
       'to_' || lower(own_branch()) as letters,
       coalesce(bool_or(subname = lower(own_branch()) || '_goods'), false) as joined,
       coalesce(bool_or('to_' || lower(own_branch()) = any (subpublications)), false) as hears
from pg_subscription
where subdbid = (select oid from pg_database where datname = current_database())
  and subname = lower(own_branch()) || '_goods' \gset
\if :joined
    alter subscription :"line" refresh publication with (copy_data = false);
\else
    -- What an earlier server at either end had begun to fetch.
    select pg_drop_replication_slot(slot_name) from pg_replication_slots
    where slot_name = 'from_' || lower(own_branch()) and not active;
    select format('select pg_drop_replication_slot(slot_name) from pg_replication_slots
                   where slot_name = %L and not active', :'line') as begun \gset
    select * from dblink(:'head', :'begun') r (dropped text);
    create subscription :"line" connection :'head' publication chain;
\endif
select await_line(:'line', 'from\_%');      -- goods first, then who sends them
insert into Chain_Lines (line) select fdbs from Chain_Info_FenDian where IsNo_ZongDian = '是' on conflict do nothing;
drop subscription if exists :"older";
\if :hears
\else
    alter subscription :"line" add publication :"letters";
    select await_line(:'line', 'from\_%');
\endif

\if :joined
    set session_replication_role = replica; -- what has changed since the backup
    select format('insert into %1$I (%2$s) select * from dblink(%3$L, %4$L) r (%5$s)', tab, cols, :'head',
                  format('select %s from %I where %s', cols, tab, kept), types)
    from (select tab, kept, string_agg(quote_ident(col), ', ') as cols,
                 string_agg(format('%I %s', col, format_type(atttypid, atttypmod)), ', ') as types
          from dblink(:'head',
                      'select tablename, coalesce(rowfilter, ''true''), unnest(attnames) from pg_publication_tables
                       where pubname = ''chain''')
               p(tab text, kept text, col text)
          join pg_attribute on attrelid = to_regclass(tab) and attname = col group by tab, kept) t \gexec
    reset session_replication_role;
\endif
select meet_again(:'head', :'branch');
drop extension dblink;
select tell_open_documents();
