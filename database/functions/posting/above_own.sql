-- The places where a goods lies, or the loose units of its packs: how many packs there are, and what they are worth
-- beyond what their batches have cost. A place keeps an average: what some have too much there, others have too little,
-- wherever they were carried since.
create or replace function above_own(goods text) returns table (spid text, hw text, packs numeric, above numeric)
language sql stable as $$
    select p.spid, p.hw, p.hwshl / u.units,
           p.hwje - (select round(sum(b.shl * b.gebjj), 2) from Store_pihao_pici b
                     where (b.hw, b.spid) = (p.hw, p.spid))
    from (select goods as spid, 1 as units
          union all
          select c.chlsp_spid, c.chlxs from chlspdymx c where c.zhhsp_spid = goods and c.chlxs > 1) u
    join hwsp p on p.spid = u.spid and p.hwshl > 0;
$$;
