create or replace function temp_sheet_has_lines(sheet text, clientid text) returns boolean
language plpgsql stable as $$
declare
    found boolean;
begin
    execute format('select exists (select from temp_GSP_%s_mxls where clientid = $1)', sheet) into found using clientid;
    return found;
end $$;
