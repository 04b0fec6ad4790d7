-- What a branch sends to its head office: its requests, what it has received, and what it sends back; and what it gets.
-- Runs again after a backup was read back, whose tables are new ones.
\set ON_ERROR_STOP on
select 'create publication requests with (publish = ''insert, delete'')' where not exists (select from pg_publication where pubname = 'requests') \gexec
alter publication requests set table SmartPleaseGoodsMaster, SmartPleaseGoodsDetail, rec_ftphhz, rec_ftphmx,
    jxdjmx where (djbh like 'MRB%'), cwk where (djbh like 'MTB%'), ywmxk where (djbh like 'MTB%');

select lower(own_branch()) as mark,
       exists (select from pg_subscription join pg_database b on b.oid = subdbid
               where (datname, subname) = (current_database(), lower(own_branch()) || '_goods')) as joined \gset
\if :joined
    -- What has changed since the backup: the subscription goes on from now.
    create extension dblink;
    set session_replication_role = replica;
    select format('insert into %1$I (%2$s) select * from dblink(%3$L, %4$L) r (%5$s) on conflict on constraint %6$I do update set %7$s',
                  tab, cols, :'head', format('select %s from %I where %s', cols, tab, kept), types, tab || '_pkey', changes)
    from (select tab, kept, string_agg(quote_ident(col), ', ') as cols, string_agg(format('%I %s', col, format_type(atttypid, atttypmod)), ', ') as types,
                 string_agg(format('%I = excluded.%1$I', col), ', ') as changes
          from dblink(:'head', 'select tablename, coalesce(rowfilter, ''true''), unnest(attnames) from pg_publication_tables where pubname = ''chain''')
               p(tab text, kept text, col text)
          join pg_attribute on attrelid = to_regclass(tab) and attname = col group by tab, kept) t \gexec
    reset session_replication_role;
    drop extension dblink;
    select format('alter subscription %I refresh publication with (copy_data = false)', :'mark' || name)
    from unnest('{_goods, _deliveries}'::text[]) name \gexec
\else
    select format('create subscription %I connection %L publication chain', :'mark' || '_goods', :'head') \gexec
    select format('create subscription %I connection %L publication %I with (copy_data = false)', :'mark' || '_deliveries', :'head', 'to_' || :'mark') \gexec
\endif
