-- Lines in the order in which they stand.
create or replace function renumbered(lines tmp_dj_line[]) returns tmp_dj_line[]
language plpgsql immutable as $$
begin
    for i in 1 .. cardinality(lines) loop
        lines[i].dj_sn := i;
        lines[i].dj_sort := i;
    end loop;
    return lines;
end $$;
