-- A line of goods that go back: typed positive, stored negative.
create or replace function negated(line tmp_dj_line) returns tmp_dj_line
language plpgsql immutable as $$
begin
    line.shl := -line.shl;
    line.je := -line.je;
    line.she := -line.she;
    line.hsje := -line.hsje;
    line.lshje := -line.lshje;
    return line;
end $$;
