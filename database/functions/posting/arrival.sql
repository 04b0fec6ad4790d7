-- Since when boxes of a batch have been at their place, an entry of the ledger, what one cost on average as it came
-- there, and the batch under which the last ones lay where they were carried from.
create or replace function arrival(GuidPiCi text, out hw text, out since text, out price numeric, out sender text)
language plpgsql stable as $$
declare
    batch constant known_batches := (select b from known_batches b where b.GuidPiCi = arrival.GuidPiCi);
begin
    hw := batch.hw;
    select min(k.plh), sum(k.rkje) / sum(k.rkshl) into since, price
    from splsk k where (k.spid, k.GuidPiCi) = (batch.spid, batch.GuidPiCi) and k.rkshl > 0;
    select s.GuidPiCi into sender
    from splsk k join splsk s on (s.djbh, s.spid, s.rkshl) = (k.djbh, k.spid, -k.rkshl) and s.hw <> k.hw
    where (k.spid, k.GuidPiCi) = (batch.spid, batch.GuidPiCi) and k.rkshl > 0 order by k.plh desc limit 1;
end $$;
