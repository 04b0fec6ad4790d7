-- In a shop without member days, the place for discounts of its own.
create or replace function base_jifen_gl() returns void
language sql as '';
