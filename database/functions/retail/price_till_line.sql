-- Works out the amounts of a line of an open bill, or of all its lines.
create or replace function price_till_line(lshh text, plh integer default null) returns void
language plpgsql as $$
begin
    with now as (
        delete from tmp_pos_mxls l
        where l.lshh = price_till_line.lshh and (price_till_line.plh is null or l.plh = price_till_line.plh)
        returning priced_line(l) as line)
    insert into tmp_pos_mxls select (n.line).* from now n;
end $$;
