-- A line of an open bill as its table would begin it, still without its RowID: no till has to write one to see it.
do $$
declare
    line tmp_pos_mxls;
begin
    insert into tmp_pos_mxls default values returning * into line;
    delete from tmp_pos_mxls l where l.RowID = line.RowID;
    line.RowID := null;
    execute format('create or replace function new_till_line() returns tmp_pos_mxls
                    language sql immutable as $f$ select cast(%L as tmp_pos_mxls) $f$', line);
end $$;
