-- What a head office sends to one of its branches: its goods, partners and shops, and the deliveries to that branch.
-- Runs again after an update, for the columns that came with it, and after a backup was read back, whose tables are new ones.
\set ON_ERROR_STOP on
grant select on spkfk, mchk, chain_info_fendian to chain;

-- Balances, stock limits and places stay each shop's own; so do the partner and the row that every shop has.
create function pg_temp.shared(tab regclass, variadic own text[]) returns text language sql as $$
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = tab and attnum > 0 and not attisdropped and attname <> all (own)
$$;
select format('%s table spkfk (%s), mchk (%s) where (dwbh <> ''DWI00010000''), chain_info_fendian (%s)',
    case when exists (select from pg_publication where pubname = 'chain') then 'alter publication chain set' else 'create publication chain for' end,
    pg_temp.shared('spkfk', 'public_hwmch', 'jwh', 'kcsx', 'kcxx'),
    pg_temp.shared('mchk', 'ghxde', 'xsxde', 'cgyfkye', 'xsyfkye', 'yshye', 'yfye', 'yshjzh', 'yfjzh'),
    pg_temp.shared('chain_info_fendian', 'isno_bendian')) \gexec

select case when exists (select from pg_publication where pubname = name) then format('alter publication %I set table %s', name, deliveries)
            else format('create publication %I for table %s with (publish = ''insert'')', name, deliveries) end
from (select 'to_' || lower(:'branch'), format('cwk where (to_fdbs = %L), ywmxk where (to_fdbs = %1$L)', upper(:'branch'))) d(name, deliveries) \gexec
select format('alter subscription %I refresh publication with (copy_data = false)', subname)
from pg_subscription where subdbid = (select oid from pg_database where datname = current_database()) \gexec
