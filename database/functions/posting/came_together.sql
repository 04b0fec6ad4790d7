-- The receipts of one goods that came with one delivery, like its paid line and the free one.
create or replace function came_together(receipt text) returns text[]
language sql stable as $$
    select array(select o.GuidPiCi from known_batches b
                 join ywmxk l on (l.spid, l.GuidPiCi) = (b.spid, b.GuidPiCi) and (rule_of(l.djbh)).comesin
                 join ywmxk o on (o.spid, o.djbh) = (l.spid, l.djbh)
                 where b.GuidPiCi = receipt) || receipt;
$$;
