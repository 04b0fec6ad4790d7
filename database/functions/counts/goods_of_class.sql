-- The goods of a class with its sub-classes (way 商品分类) or of a shelf; ALL = every goods. 未分类 has also those whose
-- class isn't known here.
create or replace function goods_of_class(way text, id text) returns table (spid text)
language sql stable as $$
    with recursive class as (
        select c.ID from S_Info_Flfamx c where way = '商品分类' and c.ID = goods_of_class.id
        union
        select c.ID from S_Info_Flfamx c join class p on c.PID = p.ID
    )
    select g.spid from spkfk g
    where coalesce(goods_of_class.id, '') in ('', 'ALL')
       or way = '商品分类' and (
           g.FlfaID in (select class.ID from class)
           or exists (select from S_Info_Flfamx c where c.ID = goods_of_class.id and c.FlName = '未分类')
              and not exists (select from S_Info_Flfamx c where c.ID = g.FlfaID))
       or way <> '商品分类' and exists (select from jwh_vs_spid j where j.jwhID = goods_of_class.id and j.spid = g.spid);
$$;
