-- A document that comes from another shop's database has taken from one that is here: a delivery from a request, a receipt from
-- a delivery.
create or replace function mark_taken() returns trigger
language plpgsql set search_path = public as $$
declare
    source constant text := coalesce(new.xgdjbh, old.xgdjbh);
begin
    perform mark_source(source);
    update rec_ftphhz h set yitiqu = case when exists (select from taken_from(source) t where t.quantity > 0) then '是' else '否' end
    where h.djbh = source;
    return null;
end $$;

create or replace trigger mark_taken after insert or delete on jxdjmx for each row execute function mark_taken();
alter table jxdjmx enable replica trigger mark_taken;
create or replace trigger mark_taken after insert on ywmxk for each row execute function mark_taken();
alter table ywmxk enable replica trigger mark_taken;
