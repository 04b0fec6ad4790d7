create or replace function set_document_lines(gzid text, rule S_BillPosting, lines jsonb[]) returns void
language plpgsql as $$
begin
    execute format('delete from %s where gzid = $1', work_table(rule)) using gzid;
    execute format('insert into %1$s select r.* from unnest($1) l, jsonb_populate_record(null::%1$s, l) r', work_table(rule)) using lines;
end $$;
