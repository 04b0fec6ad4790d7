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
    end if;
    return to_regclass(name);
end $$;
