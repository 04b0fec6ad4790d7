create or replace function follow_order_lines() returns trigger
language plpgsql as $$
begin
    perform order_quoted(coalesce(new.djbh, old.djbh), coalesce(new.spid, old.spid),
                         coalesce(new.shl - new.zuofshl, 0) - coalesce(old.shl - old.zuofshl, 0));
    return null;
end $$;

create or replace trigger follow_order_lines after insert or delete or update of shl, zuofshl on jxddmx
for each row execute function follow_order_lines();
drop function if exists follow_orders() cascade; -- that withdrawn lines still counted
