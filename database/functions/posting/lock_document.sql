-- Locks the head of a stored document or bill, wherever its type keeps it.
create or replace function lock_document(djbh text) returns void
language plpgsql as $$
declare
    head text;
begin
    select b.headtb into head from S_BillPosting b where b.djbs = left(lock_document.djbh, 3) order by b.djlx limit 1;
    if head is not null then
        execute format('select from %I where djbh = $1 for update', lower(head)) using lock_document.djbh;
    end if;
end $$;
