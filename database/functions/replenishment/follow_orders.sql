-- An order that is withdrawn, or restored.
create or replace function follow_orders() returns trigger
language plpgsql as $$
begin
    perform order_quoted(new.djbh, l.spid, case when new.is_zx = '作废' then -1 else 1 end * (l.shl - l.zuofshl))
    from jxddmx l where l.djbh = new.djbh;
    return null;
end $$;

create or replace trigger follow_orders after update of is_zx on jxddhz
for each row when ((new.is_zx = '作废') <> (old.is_zx = '作废')) execute function follow_orders();
