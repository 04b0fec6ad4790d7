-- A goods at a glance: stock and prices, with the lowest and highest purchase price since a day. What was taken back
-- was typed wrong.
create or replace function SPQuery_spdpfx(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (kcshl numeric, kcje numeric, chbdj numeric, hshjj numeric, jj numeric, lshj numeric, zhjj numeric,
               zdjj numeric, zgjj numeric)
language sql stable as $$
    select coalesce(f.kcshl, 0), coalesce(f.kcje, 0), coalesce(f.chbdj, 0), coalesce(g.hshjj, 0), coalesce(g.jj, 0),
           coalesce(g.lshj, 0), coalesce(f.zhjj, 0), coalesce(b.lowest, 0), coalesce(b.highest, 0)
    from (select SPQuery_spdpfx.spid) asked
    left join spkfk g on g.spid = asked.spid
    left join spkfjc f on f.spid = asked.spid
    left join lateral (select min(p.price) as lowest, max(p.price) as highest
                       from document_lines_of('yfye', BeginDate, SPQuery_spdpfx.spid) l
                       cross join lateral agreed_prices(l.djbh, l.dj_sn) p
                       where p.quantity > 0 and p.price > 0 and l.is_chonghong <> '是') b on true;
$$;
