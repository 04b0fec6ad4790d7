-- Lays what is left to ship of a posted delivery beside those that a shipment is being made of. Once, however often it
-- is chosen.
create or replace function add_to_shipment(lshh text, clientid text, djbh text) returns void
language plpgsql as $$
begin
    perform pg_advisory_xact_lock(hashtext('shipment ' || lshh));
    insert into wlgl_add_dj (lshh, clientid, djbh, dj_sort, rq, dwbh, danwbh, dwmch, spid, spbh, spmch, shpgg, shengccj,
                             hw, pihao, shl, hshj, hsje, ywy, username, shhy, shhrdh, WarehouseAddress)
    select add_to_shipment.lshh, add_to_shipment.clientid, y.djbh, y.dj_sort, c.rq, c.dwbh, m.danwbh, m.dwmch, g.spid,
           g.spbh, g.spmch, g.shpgg, g.shengccj, y.hw, y.pihao, y.shl - y.yiwchsl, y.hshj,
           round(y.hsje * (y.shl - y.yiwchsl) / y.shl, 2), c.ywy, c.username,
           coalesce(nullif(m.shhy, ''), m.lxr), coalesce(nullif(m.shhrdh, ''), nullif(m.lxrdh, ''), m.dzhdh),
           m.WarehouseAddress
    from ywmxk y join cwk c on c.djbh = y.djbh join mchk m on m.dwbh = c.dwbh join spkfk g on g.spid = y.spid
    where y.djbh = add_to_shipment.djbh and (y.djbh, y.dj_sort) in (select u.djbh, u.dj_sort from unshipped_lines u)
      and not exists (select from wlgl_add_dj w where w.lshh = add_to_shipment.lshh and w.djbh = y.djbh
                      and w.dj_sort = y.dj_sort);
end $$;
