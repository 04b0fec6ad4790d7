-- Whether a shop has a database of its own that hears of this one. A branch reaches all others through the head office.
create or replace function is_elsewhere(fdbs text) returns boolean
language plpgsql stable as $$
begin
    return fdbs <> '' and exists (select from pg_publication p where p.pubname in ('requests', 'to_' || lower(fdbs))) and fdbs <> own_branch();
end $$;
