-- A line of an inspection that failed as a whole: nothing of it goes on, all of it counts as rejected.
create or replace function rejected(line tmp_dj_line) returns tmp_dj_line
language plpgsql immutable as $$
begin
    line.jshshl := line.shl + line.jshshl;
    line.shl := 0;
    line.hsje := 0;
    line.je := 0;
    line.she := 0;
    line.lshje := 0;
    return line;
end $$;
