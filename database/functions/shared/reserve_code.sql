-- Whether a new row may get this code. The workstation then keeps it until it asks for another one of the table, so two
-- of them never get the same, whether the row is stored at once or after a while. A transaction that gives many codes
-- keeps nothing: until its end nobody else is answered.
create or replace function reserve_code(tbl text, code text, within_transaction boolean) returns boolean
language plpgsql as $$
declare
    area constant integer := hashtext('codes of ' || lower(tbl)) & 2147483647;
    place constant integer := hashtext(code) & 2147483647 | 1;
    free boolean;
begin
    perform pg_advisory_xact_lock(area, 0);
    if not within_transaction then
        perform pg_advisory_unlock(area, objid::bigint::integer) from pg_locks
        where locktype = 'advisory' and pid = pg_backend_pid() and classid::bigint = area and objid <> 0;
    end if;
    free := pg_try_advisory_lock(area, place);
    if free and within_transaction then
        perform pg_advisory_unlock(area, place);
    end if;
    return free;
end $$;
