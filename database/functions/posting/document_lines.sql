-- The lines of an open document, in their order; those of one goods when it is named. Each names the line that it came
-- from. A column that the type doesn't have is null, what is only empty is '' or 0.
create or replace function document_lines(gzid text, rule S_BillPosting, spid text default '') returns tmp_dj_line[]
language plpgsql stable as $$
declare
    lines tmp_dj_line[];
begin
    if to_regclass(work_table(rule)) is not null then
        execute format('select array_agg(jsonb_populate_record($3, jsonb_strip_nulls(to_jsonb(l)))
                                         order by l.dj_sort, l.dj_sn) from %s l
                        where l.gzid = $1%s', work_table(rule),
                            case when document_lines.spid <> '' then ' and l.spid = $2' end)
        into lines using gzid, document_lines.spid, blank_line(work_table(rule));
    end if;
    lines := coalesce(lines, array[]::tmp_dj_line[]);
    for i in 1 .. cardinality(lines) loop
        if lines[i].xgdjbh <> '' then
            lines[i].xgRowGuid := source_line(lines[i].xgdjbh, lines[i].recnum, lines[i].xgRowGuid);
        end if;
    end loop;
    return lines;
end $$;
