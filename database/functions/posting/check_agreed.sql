-- Refuses a correction that doesn't start from the price that stands, and a return that pays more than was paid.
create or replace function check_agreed(rule S_BillPosting, lines jsonb[]) returns void
language plpgsql stable as $$
declare
    line record;
    standing numeric;
begin
    if rule.movement = 'price' and exists (select from unnest(lines) l where coalesce(l ->> 'xgdjbh', '') = '') then
        perform refuse(1, '调价明细没有原单据，请删除后从原单据里重新选择');
    end if;
    for line in
        select o.djbh, o.dj_sn, l ->> 'spid' as spid, p.price, sum(sum(abs(line_number(l, 'shl')))) over dearer as quantity
        from unnest(lines) l
        cross join lateral origin_line(l ->> 'xgrowguid') o
        cross join lateral (select round(line_number(l, case when rule.movement = 'price' then 'yhshj' else 'hshj' end), 6) as price) p
        where o.djbh is not null
        group by o.djbh, o.dj_sn, l ->> 'spid', p.price
        window dearer as (partition by o.djbh, o.dj_sn, case when rule.movement = 'price' then p.price end order by p.price desc) loop
        select coalesce(sum(s.quantity), 0) into standing from standing_prices(line.djbh, line.dj_sn) s
        where s.price = line.price or s.price > line.price and rule.movement <> 'price';
        if line.quantity > standing then
            perform refuse(3, format('%s在单据 %s 里按 %s 元成交的只有 %s，本单有 %s，请重新选择明细', goods_label(line.spid), line.djbh,
                                     trim_scale(line.price), trim_scale(standing), trim_scale(line.quantity)));
        end if;
    end loop;
end $$;
