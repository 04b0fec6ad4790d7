-- The sequence behind a series of numbers, made when it is first asked for; in the shop's own schema also while an
-- update works in another one.
create or replace function number_series(series text) returns regclass
language plpgsql as $$
declare
    name constant text := 'public.' || quote_ident('number_' || lower(trim(series)));
begin
    if to_regclass(name) is null then
        perform pg_advisory_xact_lock(hashtext('number_series'));
        execute format('create sequence if not exists %s start 10000', name);
        execute format('alter sequence %s owner to %I', name,   -- and not to whoever joins the shop to its chain
                       (select pg_get_userbyid(c.relowner) from pg_class c where c.oid = 'public.dj_gzrec'::regclass));
    end if;
    return to_regclass(name);
end $$;
