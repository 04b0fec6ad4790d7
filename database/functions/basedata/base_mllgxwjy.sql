-- Gives goods to the price officer whose band their margin lies in.
create or replace function base_mllgxwjy() returns void
language sql as $$
    update spkfk g set wjy = o.wjy
    from Base_Info_wjy o
    where g.beactive = '是' and g.lshj > 0 and g.wjy is distinct from o.wjy
      and (g.lshj - g.hshjj) / g.lshj * 100 >= o.from_mll and (g.lshj - g.hshjj) / g.lshj * 100 < o.to_mll;
$$;
