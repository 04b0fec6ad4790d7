create or replace function set_document_lines(gzid text, rule S_BillPosting, lines tmp_dj_line[]) returns void
language plpgsql as $$
begin
    execute format('delete from %s where gzid = $1', work_table(rule)) using gzid;
    execute format('insert into %1$s select r.*
                    from unnest($2) l,
                        jsonb_populate_record(null::%1$s, to_jsonb(l) || jsonb_build_object(''gzid'', $1)) r',
                   work_table(rule)) using gzid, lines;
end $$;
