create or replace function new_guid() returns text
language sql volatile as $$
    select '{' || upper(gen_random_uuid()::text) || '}';
$$;
