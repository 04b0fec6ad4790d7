-- Locks all that a retail bill will touch, whichever step of the checkout comes first: the bill (named by lshh or
-- djbh), and with it what lock_waiting_bills names.
create or replace function lock_bill(bill text, cards text[] default '{}') returns void
language plpgsql as $$
declare
    key text;
begin
    select m.lshh into key from tmp_pos_mast m where m.lshh = bill or m.djbh = bill limit 1 for update;
    if key is null then
        select m.lshh into key from pos_mast m where m.lshh = bill or m.djbh = bill limit 1;
    end if;
    perform lock_waiting_bills(array[key], cards);
end $$;
