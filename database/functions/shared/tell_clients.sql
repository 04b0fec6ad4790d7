-- Clients remember what these tables say. Whoever changes it tells them: they hear it with their next answer.
create or replace function tell_clients() returns trigger
language plpgsql as $$
begin
    perform pg_notify('remembered', '');
    return null;
end $$;

create or replace trigger tell_clients after insert or update or delete or truncate on gsetup
for each statement execute function tell_clients();
create or replace trigger tell_clients after insert or update or delete or truncate on S_ConfigList
for each statement execute function tell_clients();
create or replace trigger tell_clients after insert or update or delete or truncate on Chain_Info_FenDian
for each statement execute function tell_clients();
