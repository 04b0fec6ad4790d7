-- Whether a bill was submitted before.
create or replace function is_paid(lshh text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from pos_mast m where m.lshh = is_paid.lshh)
        or exists (select from retmast m where m.lshh = is_paid.lshh);
end $$;
