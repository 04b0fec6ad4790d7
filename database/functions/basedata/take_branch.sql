-- A row of the branch list that comes from the head office's database. The own shop knows itself; as soon as it hears
-- of its head office it is a branch. What was typed about another one before makes room.
create or replace function take_branch() returns trigger
language plpgsql set search_path = public as $$
begin
    if new.fdbs = own_branch() then
        return null;
    end if;
    delete from Chain_Info_FenDian f where f.fdbs = new.fdbs and f.fdID <> new.fdID;
    if new.IsNo_ZongDian = '是' then
        update Chain_Info_FenDian f set IsNo_ZongDian = '否' where f.fdbs <> new.fdbs and f.IsNo_ZongDian = '是';
    end if;
    return new;
end $$;

create or replace trigger take_branch before insert or update on Chain_Info_FenDian
for each row when (pg_trigger_depth() = 0) execute function take_branch();
alter table Chain_Info_FenDian enable replica trigger take_branch; -- for nothing else than what another database sends
