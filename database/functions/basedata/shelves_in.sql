-- The shelves of each article in a location: those of 架位号对应商品设定 that stand there or in no location, and what a
-- receipt or the article's record names besides.
create or replace function shelves_in(hw text) returns table (spid text, jwh text)
language sql stable as $$
    select n.spid, string_agg(distinct n.jwh, '、' order by n.jwh)
    from (select v.spid, j.jwhName collate "C" as jwh
          from jwh_vs_spid v join Base_Info_jwh j using (jwhID) left join jwh_vs_hw w using (jwhID)
          where coalesce(w.hw, shelves_in.hw) = shelves_in.hw
          union all
          select s.spid, s.jwh from hwsp s where s.hw = shelves_in.hw
          union all
          select g.spid, g.jwh from spkfk g where not exists (select from Base_Info_jwh j where j.jwhName = g.jwh)) n
    where n.jwh <> ''
    group by n.spid
$$;
