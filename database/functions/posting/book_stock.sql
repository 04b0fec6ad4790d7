-- What a location should hold of a batch number when it is counted, and what that is worth: what paid bills still wait
-- to take has left the shelf. after_plh is the last entry of the goods in the ledger, counted_at this moment.
create or replace function book_stock(spid text, hw text, pihao text,
                                      out zhmshl numeric, out zhmje numeric, out chbdj numeric, out after_plh text,
                                      out counted_at bigint)
language sql stable as $$
    select coalesce(sum(b.shl), 0), coalesce(round(sum(b.shl * b.cost), 2), 0),
           coalesce(round(coalesce(sum(b.shl * b.cost) / nullif(sum(b.shl), 0), max(b.cost)), 5), 0),
           coalesce((select max(k.plh) from splsk k where k.spid = book_stock.spid), '0'),
           nextval('look_serial')
    from batches_left b where (b.spid, b.hw, b.pihao) = (book_stock.spid, book_stock.hw, book_stock.pihao);
$$;
