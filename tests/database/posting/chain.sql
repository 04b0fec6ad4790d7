-- What the shops of a chain do with each other's goods; needs documents.sql.

-- Sends goods to another shop: as a return when that is the head office.
create function send(shop text, goods text, quantity numeric) returns text language sql as $$
    select save(case when f.IsNo_ZongDian = '是' then '431' else '420' end,
                jsonb_build_object('to_fdbs', f.fdbs, 'to_fdmch', f.fdmch),
                jsonb_build_array(jsonb_build_object('spid', goods, 'shl', quantity, 'hw', 'HWI00000001')))
    from Chain_Info_FenDian f where f.fdbs = shop
$$;
-- Inspects a part of what has come, and takes it into stock.
create function inspect(number text, quantity numeric) returns text language sql as $$
    select save(case left(number, 3) when 'MCB' then '421' else '432' end,
                jsonb_build_object('hw', 'HWI00000001', 'from_fdbs', c.from_fdbs),
                (select jsonb_agg(to_jsonb(l) || jsonb_build_object('shl', quantity, 'xgdjbh', l.djbh, 'recnum', l.dj_sn, 'xgrowguid', l.RowGuid, 'hw', 'HWI00000001'))
                 from ywmxk l where l.djbh = number and l.shl > 0))
    from cwk c where c.djbh = number
$$;
create function store(number text) returns text language sql as $$
    select save(case left(number, 3) when 'MRB' then '422' else '433' end, jsonb_build_object('from_fdbs', h.from_fdbs),
                (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', l.djbh, 'recnum', l.dj_sn, 'xgrowguid', l.RowGuid)) from jxdjmx l where l.djbh = number))
    from jxdjhz h where h.djbh = number
$$;
create function want_back(number text) returns text language sql as $$
    select ask_back(number, array(select l.RowGuid from ywmxk l where l.djbh = number and l.is_chonghong = '否'))
$$;
-- What is here, and what it has sent less what it has received.
create function held(goods text) returns numeric language sql as $$
    select (select coalesce(sum(f.kcshl), 0) from spkfjc f where f.spid = goods)
           + (select coalesce(sum(-l.rkshl), 0) from splsk l
              where l.spid = goods and l.djbs in ('MCB', 'MTB', 'MRC', 'MTF'))
$$;
-- Deliveries of which more was received than has left for good: these goods would be in two shops.
create function doubled() returns setof text language sql as $$
    select c.djbh from cwk c
    where c.djbs in ('MCB', 'MTB')
      and (select sum(t.quantity) from taken_from(c.djbh) t) > (select sum(l.shl) from ywmxk l where l.djbh = c.djbh)
$$;
