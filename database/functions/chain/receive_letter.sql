-- A letter comes in: for this shop, or to be passed on. What can't be done is kept with the reason, holds up nothing,
-- and is tried again with the next one.
create or replace function receive_letter() returns trigger
language plpgsql set search_path = public as $$
begin
    if exists (select from Chain_Letters l where l.id = new.id) then
        return null;
    elsif new.kind = 'answer' then
        update Chain_Letters l set answered = new.written, fault = new.content ->> 'fault'
        where l.id = new.content ->> 'letter';
    elsif new.receiver = own_branch() then
        new.fault := deal_with(new);
        new.answered := clock_timestamp();
        perform answer_letter(new);
    end if;
    return new;
end $$;

create or replace trigger receive_letter before insert on Chain_Letters
for each row execute function receive_letter();
alter table Chain_Letters enable always trigger receive_letter;

create or replace function after_letter() returns trigger
language plpgsql set search_path = public as $$
begin
    perform try_again();
    return null;
end $$;

create or replace trigger after_letter after insert on Chain_Letters
for each row when (new.kind = 'document' and new.fault = '') execute function after_letter();
alter table Chain_Letters enable always trigger after_letter;
