-- What an open refund of a sale pays back. It does without cents; what earlier parts have got too much by that is taken off, and
-- the last one brings all that is left. Goods that stay cost what they would alone, until they
-- come back, too.
create or replace function refund_due(lshh text, xiaoph text) returns numeric
language sql stable as $$
    select case when leaves_goods(refund_due.lshh, refund_due.xiaoph)
                then least(greatest(round(g.worth - s.after + s.before - greatest(sum(b.moling) filter (where b.djlx = '814') + s.before, 0),
                                          1), 0), sum(b.sshje))
                else g.worth - sum(b.moling) end
    from (select -sum(l.sshje - l.yhje) as worth, jsonb_object_agg(l.sale_plh, -l.shl) as back
          from tmp_pos_mxls l where l.lshh = refund_due.lshh) g
    cross join lateral (select savings_lost(refund_due.xiaoph) as before, savings_lost(refund_due.xiaoph, g.back) as after) s
    cross join sale_and_refunds(refund_due.xiaoph) b
    group by g.worth, s.before, s.after;
$$;
