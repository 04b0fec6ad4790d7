-- A line of an open bill with the amounts that follow from its quantity, prices, tax and cost.
create or replace function priced_line(line tmp_pos_mxls) returns tmp_pos_mxls
language plpgsql immutable as $$
begin
    line.sshje := round(line.dj * line.shl, 2);
    line.ysje := case when is_given(line) then 0 else round(line.lshj * line.shl, 2) end;
    line.zhkje := line.ysje - line.sshje;
    line.koul := coalesce(line.sshje / nullif(line.ysje, 0) * 100, 100);
    line.je := net_of_tax(line.sshje, line.shlv);
    line.she := line.sshje - line.je;
    line.chbje := round(line.chbdj * line.shl, 2);
    line.ml := line.je - line.chbje;
    return line;
end $$;
