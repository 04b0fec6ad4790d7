-- A new book comes after the others: cashiers know the ways to pay by their places.
create or replace function place_account_book() returns trigger
language plpgsql as $$
begin
    new.RowID := (select coalesce(max(z.RowID), 0) + 1 from zhbuzl z);
    return new;
end $$;

create or replace trigger place_account_book before insert on zhbuzl
    for each row when (coalesce(new.RowID, 0) = 0) execute function place_account_book();
