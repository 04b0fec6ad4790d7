-- Works out the amounts of a line of an open bill, or of all its lines, from quantity, prices, tax and cost.
create or replace function price_till_line(lshh text, plh integer default null) returns void
language plpgsql as $$
begin
    update tmp_pos_mxls l
    set sshje = a.paid, ysje = a.listed, zhkje = a.listed - a.paid,
        koul = coalesce(a.paid / nullif(a.listed, 0) * 100, 100),
        je = a.net, she = a.paid - a.net, chbje = a.cost, ml = a.net - a.cost
    from (select t.RowID, round(t.dj * t.shl, 2) as paid, round(t.chbdj * t.shl, 2) as cost,
                 case when is_given(t) then 0 else round(t.lshj * t.shl, 2) end as listed,
                 net_of_tax(round(t.dj * t.shl, 2), t.shlv) as net
          from tmp_pos_mxls t
          where t.lshh = price_till_line.lshh and (price_till_line.plh is null or t.plh = price_till_line.plh)) a
    where l.RowID = a.RowID;
end $$;
