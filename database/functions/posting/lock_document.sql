-- Locks the head of a stored document or bill, wherever its type keeps it.
create or replace function lock_document(djbh text) returns void
language plpgsql as $$
declare
    head constant text := (rule_of(djbh)).headtb;
begin
    if head is not null then
        execute format('select from %I where djbh = $1 for update', lower(head)) using lock_document.djbh;
    end if;
end $$;
