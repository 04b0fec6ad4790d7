-- What an open refund of a sale pays back. It does without cents; what earlier parts have got too much by that is taken off, and
-- the last one brings all that is left.
create or replace function refund_due(lshh text, xiaoph text) returns numeric
language sql stable as $$
    select case when leaves_goods(refund_due.lshh, refund_due.xiaoph)
                then least(round(g.worth - greatest(sum(b.moling) filter (where b.djlx = '814'), 0), 1), sum(b.sshje))
                else g.worth - sum(b.moling) end
    from (select -sum(l.sshje - l.yhje) as worth from tmp_pos_mxls l where l.lshh = refund_due.lshh) g
    cross join sale_and_refunds(refund_due.xiaoph) b
    group by g.worth;
$$;
