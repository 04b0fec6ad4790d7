-- What a location should hold of a batch when it is counted, and what that is worth: what paid bills still wait to take has
-- left the shelf. A line without a batch means all of its pihao.
create or replace function book_stock(spid text, hw text, GuidPiCi text, pihao text default '',
                                      out zhmshl numeric, out zhmje numeric, out chbdj numeric, out after_plh text)
language sql stable as $$
    select coalesce(sum(b.shl), 0), coalesce(round(sum(b.shl * p.price), 2), 0),
           coalesce(round(coalesce(sum(b.shl * p.price) / nullif(sum(b.shl), 0), max(p.price)), 5), 0),
           coalesce((select max(k.plh) from splsk k where k.spid = book_stock.spid), '0')
    from usable_batches(case when coalesce(book_stock.GuidPiCi, '') = '' then 'count' else 'stock' end, book_stock.spid, book_stock.hw,
                        case when coalesce(book_stock.GuidPiCi, '') = '' then coalesce(book_stock.pihao, '') else '' end) b
    cross join lateral (select unit_cost(b.spid, b.hw, b.GuidPiCi) as price) p
    where coalesce(book_stock.GuidPiCi, '') in ('', b.GuidPiCi);
$$;
