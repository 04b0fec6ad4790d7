-- Boxes that are leaving payer are worth more there than they came for (less, when amount is negative), since they were
-- mixed with others at mixed. Gives that to those others, by quantity: to what is left there, and to what was carried
-- away or opened since, an entry of the ledger. The part of what was sold stays there; where nothing is left it is cost.
create or replace function spread_difference(goods text, GuidPiCi text, mixed text, since text, leaving numeric,
                                             payer text, amount numeric) returns void
language plpgsql as $$
declare
    singly constant boolean := costed_singly((select g.chbjs from spkfk g where g.spid = goods));
    boxes constant text[] := array(select b.GuidPiCi from known_batches a join known_batches b using (pici_from)
                                   where a.GuidPiCi = spread_difference.GuidPiCi);
    here constant numeric := coalesce((select greatest(p.hwshl, 0) from hwsp p where (p.hw, p.spid) = (mixed, goods)), 0)
                             - case when mixed = payer then leaving else 0 end;
    sold numeric;
    part numeric;
    given numeric := 0;
    place record;
begin
    if amount = 0 or (singly and here > 0) then       -- others beside it bear it, those of its batch first
        return;
    end if;
    select coalesce(greatest(sum(k.chkshl), 0), 0) into sold
    from splsk k where (k.spid, k.hw) = (goods, mixed) and k.plh > since;

    for place in
        with carried as (
            select t.spid, t.hw, -sum(k.rkshl) as packs
            from splsk k
            cross join lateral (select s.spid, s.hw from splsk s where s.djbh = k.djbh and s.rkshl * k.rkshl < 0
                                order by s.spid = goods desc limit 1) t
            where (k.spid, k.hw) = (goods, mixed) and k.plh > since and k.djbs in ('CDB', 'NEC')
              and k.GuidPiCi <> all (boxes)
            group by t.spid, t.hw having sum(k.rkshl) < 0),
        others as (select here + sold + coalesce(sum(c.packs), 0) as packs from carried c)
        select s.spid, s.hw, sum(s.packs) over w / greatest(o.packs, sum(s.packs) over ()) as share
        from others o
        cross join lateral (
            select p.spid, p.hw, least((p.hwshl - case when (p.spid, p.hw) = (goods, payer) then leaving else 0 end)
                                       / u.units, case when o.packs > 0 then coalesce(c.packs, 0) end) as packs
            from (select goods as spid, 1 as units
                  union all
                  select c.chlsp_spid, c.chlxs from chlspdymx c where c.zhhsp_spid = goods and c.chlxs > 1) u
            join hwsp p on p.spid = u.spid
            left join carried c on (c.spid, c.hw) = (p.spid, p.hw)
            where (p.spid, p.hw) <> (goods, mixed)) s
        where s.packs > 0 window w as (order by s.spid, s.hw) loop
        part := round(amount * place.share, 2) - given;
        given := given + part;
        perform pass_value(goods, payer, place.spid, place.hw, part);
    end loop;
    perform pass_value(goods, payer, goods, mixed, amount - given);
end $$;
