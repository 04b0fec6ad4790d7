-- What a head office sends to one of its branches: its goods, partners and shops, and all letters to that branch.
-- Runs again after an update, for the columns that came with it, and after a backup was read back, whose tables are new
-- ones.
\set ON_ERROR_STOP on
select set_config('chain.branch', upper(:'branch'), false);
do $$
declare
    wanted constant integer := (select count(*) + 3 from pg_publication where pubname like 'to\_%');
    small constant text := (select string_agg(name, ', ') from pg_settings where setting::integer < wanted
                            and name in ('max_worker_processes', 'max_logical_replication_workers',
                                         'max_replication_slots', 'max_wal_senders'));
begin
    if not exists (select from Chain_Info_FenDian where fdbs = current_setting('chain.branch')
                   and IsNo_BenDian <> '是') then
        raise exception 'no branch in the list of shops has the mark %', current_setting('chain.branch');
    end if;
    if small is not null then
        raise exception 'another branch would never be heard: % must be at least %', small,
            wanted using hint = 'README.md says how';
    end if;
end $$;
grant usage on schema public to chain;
grant select on spkfk, mchk, Chain_Info_FenDian, Chain_Letters to chain;

create function pg_temp.shared(tab regclass) returns text language sql as $$
    select string_agg(quote_ident(c), ', ') from unnest(shared_columns(tab)) c
$$;
select format('%s table spkfk (%s), mchk (%s) where (dwbh <> ''DWI00010000''), chain_info_fendian (%s)',
    case when exists (select from pg_publication where pubname
                      = 'chain') then 'alter publication chain set' else 'create publication chain for' end,
    pg_temp.shared('spkfk'), pg_temp.shared('mchk'), pg_temp.shared('chain_info_fendian')) \gexec
select format('create publication %I with (publish = ''insert'')', name)
from (select 'to_' || lower(:'branch') as name) p
where not exists (select from pg_publication where pubname = name) \gexec
select format('alter publication %I set table Chain_Letters (id, serial, sender, receiver, kind, djbh, content, written)
               where (receiver = %L)',
              'to_' || lower(:'branch'), upper(:'branch')) \gexec

insert into Chain_Lines (line) values (upper(:'branch')) on conflict do nothing;

select max(subname) as line, max(subconninfo) as reached from pg_subscription
where subdbid = (select oid from pg_database where datname = current_database())
  and subname = 'from_' || lower(:'branch') \gset
\if :{?line}
    alter subscription :"line" refresh publication with (copy_data = false);
    select await_line(:'line', lower(:'branch') || '\_%');
    create extension if not exists dblink;
    -- Just updated, the branch doesn't show its letters yet.
    select shown
    from dblink(:'reached', 'select has_table_privilege(''chain_letters'', ''select'')') r (shown boolean) \gset
    \if :shown
        select compare_shared(:'reached');
        select meet_again(:'reached', upper(:'branch'));
    \endif
    drop extension dblink;
\endif
select tell_open_documents();
