-- Ends the call with a text for the user. Nothing that the call has done remains. line: the RowGuid of the line in an open
-- document that is wrong; who looks at one after the other names it in shop.line instead.
create or replace function refuse(code integer, text text, line text default '') returns void
language plpgsql as $$
begin
    raise exception using errcode = 'RF001', message = refuse.text, detail = refuse.code,
        hint = coalesce(nullif(refuse.line, ''), current_setting('shop.line', true), '');
end $$;
