-- What a stored document takes from others has changed: they say so. Answers which they are.
create or replace function mark_sources(djbh text) returns text[]
language plpgsql as $$
declare
    sources constant text[] := array(
        select distinct l.xgdjbh collate "C"
        from (select o.djbh, o.xgdjbh from jxddmx o union all select a.djbh, a.xgdjbh from gsp_jxdjmx a
              union all select s.djbh, s.xgdjbh from jxdjmx s) l
        where l.djbh = mark_sources.djbh and l.xgdjbh <> '' order by 1);
    source text;
begin
    foreach source in array sources loop
        perform lock_document(source);
        perform mark_source(source);
    end loop;
    return sources;
end $$;
