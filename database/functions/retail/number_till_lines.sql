-- Counts the lines of an open bill from 1, in the order that they have.
create or replace function number_till_lines(lshh text) returns void
language plpgsql as $$
begin
    update tmp_pos_mxls l set plh = n.place
    from (select t.RowID, row_number() over (order by t.plh, t.RowID) as place from tmp_pos_mxls t
          where t.lshh = number_till_lines.lshh) n
    where l.RowID = n.RowID and l.plh is distinct from n.place;
end $$;
