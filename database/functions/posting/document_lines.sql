-- The lines of an open document, in their order.
create or replace function document_lines(gzid text, rule S_BillPosting) returns jsonb[]
language plpgsql stable as $$
declare
    lines jsonb[];
begin
    if to_regclass(work_table(rule)) is null then
        return array[]::jsonb[];
    end if;
    execute format('select array_agg(to_jsonb(l) order by l.dj_sort, l.dj_sn) from %s l where l.gzid = $1', work_table(rule))
    into lines using gzid;
    return coalesce(lines, array[]::jsonb[]);
end $$;
