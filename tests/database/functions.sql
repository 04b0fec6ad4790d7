-- What plpgsql_check says about our functions. Parameters that a caller gives and nobody reads are part of their contract.
create extension plpgsql_check;

select p.oid::regprocedure, c.message, c.lineno, c.statement
from pg_proc p join pg_language l on l.oid = p.prolang and l.lanname = 'plpgsql'
left join pg_trigger t on t.tgfoid = p.oid and not t.tgisinternal
cross join plpgsql_check_function_tb(p.oid, coalesce(t.tgrelid, 0), oldtable => t.tgoldtable,
                                     newtable => t.tgnewtable) c
where p.pronamespace = 'public'::regnamespace and c.message not like 'unused parameter%';
