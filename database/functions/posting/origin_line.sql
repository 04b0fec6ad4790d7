-- The posted line where a line came from in the end, through the documents between. Null when it has none.
create or replace function origin_line(xgdjbh text, recnum integer) returns ywmxk
language plpgsql stable as $$
declare
    origin ywmxk;
    source text := xgdjbh;
    line integer := recnum;
begin
    for step in 1 .. 5 loop
        select * into origin from ywmxk l where l.djbh = source and l.dj_sn = line;
        exit when found;
        select l.xgdjbh, l.recnum into source, line from jxdjmx l where l.djbh = source and l.dj_sn = line;
        exit when not found or source = '';
    end loop;
    return origin;
end $$;
