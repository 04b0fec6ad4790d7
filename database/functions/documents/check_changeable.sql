-- Refuses to replace or delete a saved document that others have taken from, reviewed, withdrawn or deleted meanwhile.
create or replace function check_changeable(djbh text, rule S_BillPosting) returns void
language plpgsql as $$
begin
    perform lock_document(djbh);
    perform refuse_taken(djbh);
    perform check_open(djbh, rule);
end $$;
