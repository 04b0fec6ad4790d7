-- Refuses a correction that doesn't start from the price that stands, or is taken back when its own doesn't stand any
-- more, and a return that pays more than was paid, or than the slip says that it goes on from.
create or replace function check_agreed(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    line record;
    standing numeric;
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
begin
    if rule.movement = 'price' then
        perform refuse(1, '调价明细没有原单据，请删除后从原单据里重新选择', l.RowGuid)
        from unnest(lines) l where coalesce(l.xgdjbh, '') = '';
    end if;
    for line in
        select o.djbh, o.dj_sn, l.spid, p.price, sum(sum(abs(l.shl))) over dearer as quantity, max(l.RowGuid) as line
        from unnest(lines) l
        join ywmxk o on o.RowGuid = l.xgRowGuid
        cross join lateral (select round(case when rule.movement <> 'price' then l.hshj when reversal then l.nhshj
                                              else l.yhshj end, 6) as price) p
        group by o.djbh, o.dj_sn, l.spid, p.price
        window dearer as (partition by o.djbh, o.dj_sn, case when rule.movement = 'price' then p.price end
                          order by p.price desc) loop
        select coalesce(sum(s.quantity), 0) into standing
        from standing_prices(line.djbh, line.dj_sn, coalesce(head ->> 'djbh', '')) s
        where s.price = line.price or s.price > line.price and rule.movement <> 'price';
        if line.quantity > standing then
            perform refuse(3, format('%s在单据 %s 里按 %s 元成交的只有 %s，本单有 %s，%s', goods_label(line.spid), line.djbh,
                                     as_money(line.price), trim_scale(standing), trim_scale(line.quantity),
                                     case when rule.movement = 'price'
                                       and reversal then '请先冲红或删除后来的退货或调价' else '请重新选择明细' end), line.line);
        end if;
    end loop;
    select s.djbh, s.hshj as agreed, l.spid, l.hshj as price, l.RowGuid as line into line
    from unnest(lines) l join jxdjmx s on s.RowGuid = l.xgRowGuid where round(l.hshj, 6) > round(s.hshj, 6) limit 1;
    if found then
        perform refuse(3, format('%s在单据 %s 里是 %s 元，不能按 %s 元退货，请重新选择明细', goods_label(line.spid), line.djbh,
                                 as_money(line.agreed), as_money(line.price)), line.line);
    end if;
end $$;
