-- The other shop has taken back lines of a delivery whose copy is here.
create or replace function take_reversal() returns trigger
language plpgsql set search_path = public as $$
begin
    perform mark_reversed(new.djbh, new.chonghdjbh);
    return null;
end $$;

create or replace trigger take_reversal after insert on ywmxk
for each row when (new.chonghdjbh <> '') execute function take_reversal();
alter table ywmxk enable replica trigger take_reversal;
