-- The stock of a location by goods and batch number, as a count sheet shows it: what lies on the shelf, and may be
-- booked. Of empty batches only those of which there could be a box left: what hasn't expired, and the last one of
-- goods that are sold out.
create or replace function stock_to_count(hw text, also_empty boolean default true)
returns table (spid text, pihao text, sxrq text, baozhiqi text, zhmshl numeric, zhmje numeric, chbdj numeric,
               GuidPiCi text)
language sql stable as $$
    select b.spid, b.pihao, max(b.sxrq), max(b.baozhiqi), sum(b.shl), round(sum(b.shl * b.cost), 2),
           round(coalesce(sum(b.shl * b.cost) / nullif(sum(b.shl), 0), max(b.cost)), 5),
           substr(max(concat(cast(b.shl > 0 as integer), rpad(b.rq, 10), b.GuidPiCi)), 12) -- the newest that has some
    from batches_left b join usable_goods using (spid)
    where b.hw = stock_to_count.hw
      and (b.booked <> 0 or b.GuidPiCi in (select m.GuidPiCi from pos_mxls m) or also_empty and (
               b.sxrq <> '' and not expired_by(b.sxrq, (select day_in(0)))
               or (b.spid not in (select s.spid from hwsp s where s.hw = stock_to_count.hw and s.hwshl <> 0)
                   or b.spid in (select m.spid from pos_mxls m))
                  and not exists (select from Store_pihao_pici n
                                  where (n.hw, n.spid) = (b.hw, b.spid) and (n.rq, n.GuidPiCi) > (b.rq, b.GuidPiCi))))
    group by b.spid, b.pihao;
$$;
