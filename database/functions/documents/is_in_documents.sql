-- Whether a stored document has this value in one of these columns.
create or replace function is_in_documents(id text, variadic cols text[]) returns boolean
language plpgsql stable as $$
declare
    place record;
    is_there boolean;
begin
    for place in
        select c.relname as tab, a.attname as col
        from pg_class c join pg_attribute a on a.attrelid = c.oid
        where c.relnamespace = 'public'::regnamespace and a.attname = any (cols)
          and c.relname in (select lower(unnest(array[b.headtb, b.linetb])) from S_BillPosting b
                            union values ('pos_mast'), ('rec_ftphhz'))
    loop
        execute format('select exists (select from %I where %I = $1)', place.tab, place.col) into is_there using id;
        if is_there then
            return true;
        end if;
    end loop;
    return false;
end $$;
