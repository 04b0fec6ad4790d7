-- Whether money comes into a book and leaves it. The others stand for stock, cost and debts, or for what tills take in
-- place of money.
create or replace function holds_money(book zhbuzl) returns boolean
language sql immutable as $$
    select book.jsfsbh not in ('113', '135', '203', '511')
       and book.jsfsid not in ('DJS00000100', 'DJS00000103', 'DJS00000109', 'DJS00000110')
$$;
