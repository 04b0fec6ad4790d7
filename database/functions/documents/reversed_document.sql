-- The document that a reversal takes lines back of, whose further lines it is; any other number is its own.
create or replace function reversed_document(djbh text) returns text
language sql stable as $$
    select coalesce((select l.djbh from ywmxk l where l.chonghdjbh = reversed_document.djbh
                     and l.chonghdjbh <> '' limit 1), reversed_document.djbh)
$$;
