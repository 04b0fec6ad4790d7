-- A line without a value in any column of a table. The columns that this table lacks are null.
create or replace function blank_line(lines regclass) returns tmp_dj_line
language plpgsql stable as $$
begin
    return (select jsonb_populate_record(null::tmp_dj_line,
                                         jsonb_object_agg(a.attname, case t.typcategory when 'N' then '0' else '' end))
            from pg_attribute a join pg_type t on t.oid = a.atttypid
            where a.attrelid = blank_line.lines and a.attnum > 0 and not a.attisdropped);
end $$;
