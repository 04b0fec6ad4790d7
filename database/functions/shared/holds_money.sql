-- Whether money comes into a book and leaves it. The others stand for stock, cost and debts, or for what tills take in
-- place of money.
create or replace function holds_money(book zhbuzl) returns boolean
language sql immutable as $$
    select book.kind in ('', 'cash')
$$;
