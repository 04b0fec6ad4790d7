-- Whether stock_verdict() has nothing to say of pieces out of the batch that expires first: told with half its questions,
-- as most goods are sold so.
create or replace function till_sells_plainly(spid text, batch till_batch, shl numeric) returns boolean
language plpgsql stable as $$
begin
    return batch.state = '合格' and batch.shl - waiting_anywhere(spid) >= shl and not expired(batch.sxrq, 180)
        and not is_stopped(spid) and barred_on_shelf(spid) is null;
end $$;
