-- Whether locations or documents carry the mark of a branch.
create or replace function is_branch_used(mark text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from huoweizl h where h.fdbs = mark) or is_in_documents(mark, 'fdbs', 'from_fdbs', 'to_fdbs');
end $$;
