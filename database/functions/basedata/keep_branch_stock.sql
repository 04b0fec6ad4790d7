-- Goods that a branch still has stay for sale and are costed as they were, whatever its head office sends about them.
create or replace function keep_branch_stock() returns trigger
language plpgsql set search_path = public as $$
begin
    perform lock_for_posting('', spids => array[new.spid]);
    if exists (select from spkfjc f where f.spid = new.spid and f.kcshl <> 0) then
        new.beactive := old.beactive;
        new.chbjs := old.chbjs;
        new.jingd := old.jingd;
    end if;
    return new;
end $$;

create or replace trigger keep_branch_stock before update on spkfk
for each row when ((new.beactive, new.chbjs, new.jingd) is distinct from (old.beactive, old.chbjs, old.jingd)) execute function keep_branch_stock();
alter table spkfk enable replica trigger keep_branch_stock;
