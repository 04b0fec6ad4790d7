-- A line as its inspection has judged it. What failed as a whole goes no further: all of it counts as rejected. Where pieces
-- have been rejected the verdict says so, whatever somebody has ticked for the rest.
create or replace function judged(line tmp_dj_line) returns tmp_dj_line
language plpgsql immutable as $$
begin
    if line.gsp_check = '不合格' and line.jshshl = 0 then
        line.jshshl := line.shl;
        line.shl := 0;
        line.hsje := 0;
        line.je := 0;
        line.she := 0;
        line.lshje := 0;
    end if;
    line.gsp_check := case when line.jshshl > 0 and line.shl = 0 then '不合格'
                           when line.jshshl > 0 then '部分不合格'
                           when line.gsp_check = '部分不合格' then '合格' else line.gsp_check end;
    return line;
end $$;

drop function if exists rejected(tmp_dj_line);
