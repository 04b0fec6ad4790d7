-- The lines of an open document, in their order; those of one goods when it is named. Each names the line that it came from.
create or replace function document_lines(gzid text, rule S_BillPosting, spid text default '') returns jsonb[]
language plpgsql stable as $$
declare
    lines jsonb[];
begin
    if to_regclass(work_table(rule)) is null then
        return array[]::jsonb[];
    end if;
    execute format('select array_agg(to_jsonb(l) order by l.dj_sort, l.dj_sn) from %s l where l.gzid = $1%s', work_table(rule),
                   case when document_lines.spid <> '' then ' and l.spid = $2' end)
    into lines using gzid, document_lines.spid;
    return array(select case when l ->> 'xgdjbh' <> '' then l || jsonb_build_object('xgrowguid', source_line(l)) else l end
                 from unnest(lines) l);
end $$;
