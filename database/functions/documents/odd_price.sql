-- What speaks against a purchase price with tax that somebody types. Null when nothing does. Whoever types it may not see
-- the usual one.
create or replace function odd_price(spid text, price numeric) returns text
language plpgsql stable as $$
declare
    usual constant numeric := (select coalesce(nullif(f.zhjj, 0), g.hshjj) from spkfk g left join spkfjc f using (spid)
                               where g.spid = odd_price.spid);
begin
    if price > 0 and usual > 0 and not price between usual / 5 and usual * 5 then
        return format('%s的含税价 %s 和平时的进价相差五倍以上，请核对', goods_label(spid), trim_scale(round(price, 4)));
    end if;
    return null;
end $$;
