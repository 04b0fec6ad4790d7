-- The goods of paid bills that still wait leave the stock, oldest bill first: those of `most` bills, or of all. Answers
-- of how many. Whoever closes a day calls it until less than a portion is left, each time in a transaction of its own,
-- so that a till waits for one portion at most; what an interruption leaves is there for the next closing.
create or replace function close_bills(jzid text, fdbs text, most integer default null) returns integer
language plpgsql as $$
declare
    bills text[];
begin
    -- Database::hold takes the same lock for a closing in many portions.
    if not pg_try_advisory_xact_lock(hashtextextended('retail day closing', 0)) then
        perform refuse(4, '另一台电脑正在做零售日清，请等它完成');
    end if;
    bills := array(select m.lshh from pos_mast m
                   where coalesce(close_bills.fdbs, '') in ('', m.fdbs)
                     and (close_bills.jzid ~ '^\**$' or m.jzid = close_bills.jzid)
                   order by m.lshh limit most);
    perform lock_waiting_bills(bills);
    perform post_waiting_bill(b) from unnest(bills) with ordinality u(b, place) order by u.place;
    return cardinality(bills);
end $$;
