-- The id of the stored line that a line came from. Statements of shops, and lines typed before there were ids, name
-- only its document and number. Null when it isn't there.
create or replace function source_line(xgdjbh text, recnum integer, xgRowGuid text) returns text
language plpgsql stable as $$
declare
    source constant S_BillPosting := rule_of(xgdjbh);
    id text := nullif(xgRowGuid, '');
begin
    if id is null and source.linetb <> '' then
        execute format('select to_jsonb(l) ->> ''rowguid'' from %I l where l.djbh = $1 and l.dj_sn = $2',
                       lower(source.linetb))
        into id using xgdjbh, recnum;
    end if;
    return id;
end $$;
