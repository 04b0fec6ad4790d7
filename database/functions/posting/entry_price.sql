-- What one piece cost when it came or went with an entry of the ledger.
create or replace function entry_price(entry splsk) returns numeric
language sql immutable as $$
    select coalesce(entry.rkje / nullif(entry.rkshl, 0), entry.chkje / nullif(entry.chkshl, 0));
$$;
