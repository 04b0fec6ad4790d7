-- Ends the call with a text for the user. Nothing that the call has done remains.
create or replace function refuse(code integer, text text) returns void
language plpgsql as $$
begin
    raise exception using errcode = 'RF001', message = refuse.text, detail = refuse.code;
end $$;
