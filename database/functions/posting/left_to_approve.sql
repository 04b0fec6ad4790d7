-- How many of the rejected pieces that a document names no later one has taken yet, but for one that is being changed. Null
-- for what has no quantity.
create or replace function left_to_approve(djbh text, except_by text default '') returns numeric
language sql stable as $$
    select a.shl - coalesce((select sum(r.shl) from GSP_bhgyp_shenpi r
                             where r.djbh_tiqu = a.djbh and r.djbh <> except_by), 0)
           - coalesce((select sum(t.quantity) from taken_from(a.djbh, except_by) t), 0)
    from GSP_bhgyp_shenpi a where a.djbh = left_to_approve.djbh;
$$;
