-- The posted line where a line came from in the end, through the documents between. Null when it has none.
create or replace function origin_line(xgRowGuid text) returns ywmxk
language plpgsql stable as $$
declare
    origin ywmxk;
    source text := xgRowGuid;
begin
    for step in 1 .. 5 loop
        select * into origin from ywmxk l where l.RowGuid = source;
        exit when found;
        select l.xgRowGuid into source from jxdjmx l where l.RowGuid = source;
        exit when not found;
    end loop;
    return origin;
end $$;
