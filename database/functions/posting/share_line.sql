-- Takes a share of a line's quantities and amounts out of it: the part, and what is left of the line.
create or replace function share_line(line tmp_dj_line, share numeric) returns tmp_dj_line[]
language plpgsql as $$
declare
    part tmp_dj_line := line;
begin
    part.RowGuid := new_guid();
    part.shl := round(line.shl * share, 2);
    line.shl := line.shl - part.shl;
    part.ddshl := round(line.ddshl * share, 2);
    line.ddshl := line.ddshl - part.ddshl;
    part.dhshl := round(line.dhshl * share, 2);
    line.dhshl := line.dhshl - part.dhshl;
    part.psshl := round(line.psshl * share, 2);
    line.psshl := line.psshl - part.psshl;
    part.baosshl := round(line.baosshl * share, 2);
    line.baosshl := line.baosshl - part.baosshl;
    part.baoyshl := round(line.baoyshl * share, 2);
    line.baoyshl := line.baoyshl - part.baoyshl;
    part.diaorsl := round(line.diaorsl * share, 2);
    line.diaorsl := line.diaorsl - part.diaorsl;
    part.diaocsl := round(line.diaocsl * share, 2);
    line.diaocsl := line.diaocsl - part.diaocsl;
    part.je := round(line.je * share, 2);
    line.je := line.je - part.je;
    part.she := round(line.she * share, 2);
    line.she := line.she - part.she;
    part.hsje := round(line.hsje * share, 2);
    line.hsje := line.hsje - part.hsje;
    part.lshje := round(line.lshje * share, 2);
    line.lshje := line.lshje - part.lshje;
    part.psje := round(line.psje * share, 2);
    line.psje := line.psje - part.psje;
    part.dbje := round(line.dbje * share, 2);
    line.dbje := line.dbje - part.dbje;
    part.syje := round(line.syje * share, 2);
    line.syje := line.syje - part.syje;
    part.diaorje := round(line.diaorje * share, 2);
    line.diaorje := line.diaorje - part.diaorje;
    part.diaocje := round(line.diaocje * share, 2);
    line.diaocje := line.diaocje - part.diaocje;
    return array[part, line];
end $$;
