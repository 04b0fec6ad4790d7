-- What stands for the goods of a posted purchase or sale: its price, or those agreed since, each with its quantity.
create or replace function standing_prices(djbh text, dj_sn integer) returns table (price numeric, quantity numeric)
language plpgsql stable as $$
begin
    return query
    select round(p.hshj, 6), sum(p.shl)
    from (select l.hshj, l.shl from ywmxk l where (l.djbh, l.dj_sn) = (standing_prices.djbh, standing_prices.dj_sn)
          union all
          select c.hshj, c.shl
          from ywmxk o join ywmxk l on (l.xgdjbh, l.xgRowGuid) = (o.djbh, o.RowGuid)
          cross join lateral (values (l.yhshj, -l.shl), (l.nhshj, l.shl)) c(hshj, shl)
          where (o.djbh, o.dj_sn) = (standing_prices.djbh, standing_prices.dj_sn) and l.djbh ~ '^(JH|XS)B') p
    group by 1 having sum(p.shl) > 0 order by 1 desc;
end $$;
