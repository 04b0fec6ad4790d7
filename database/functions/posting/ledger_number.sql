-- The next serial of the goods ledger (with the branch) or of the account books (without).
-- Drawn once the goods or the book is locked, so it rises in the order of posting.
create or replace function ledger_number(branch text default '') returns text
language sql volatile as $$
    select 'Z' || branch || lpad(nextval('ledger_serial')::text, 10, '0');
$$;
