-- The batches from which a till may sell a goods, earliest expiry first, of one delivery those at its usual place. When
-- nothing is in stock, the newest batch: a shop that sells below zero needs one to book on. When all that is in stock
-- is barred, these, each with its reason. Loose units that were never in stock, or are all barred, come out of packs: then
-- there is no batch yet, but a place.
create or replace function till_batches(spid text, pihao text default '') returns setof SPRetail_SelectInfo_row
language sql stable as $$
    with lots as (
        select b.GuidPiCi, b.pihao, b.sxrq, b.hw, b.shl, b.state, b.rq from batches_left b
        where b.spid = till_batches.spid and b.here and starts_with(b.pihao, till_batches.pihao)),
    offered as (
        select l.*, rank() over (order by l.shl > 0 and l.state = '合格' desc, l.shl > 0 desc,
                                          l.state = '合格' desc) as choice,
               row_number() over (partition by l.shl > 0, l.state = '合格' order by l.rq desc, l.GuidPiCi desc) as age
        from lots l),
    packed as (
        select till_batches.pihao = '' and not exists (select from offered o where o.choice = 1 and o.state = '合格')
               and units_in_packs(till_batches.spid) > 0 as isWanted)
    select null, null, null, null, null, null, null,
           cast(null as numeric), cast(null as numeric), cast(null as numeric), null, null, null, null,
           null, null, null, cast(null as numeric), cast(null as numeric), cast(null as numeric), cast(null as numeric),
           o.GuidPiCi, o.pihao, o.sxrq, o.hw, cast(o.shl as numeric), o.state, null, null, null, null, null
    from (select o.GuidPiCi, o.pihao, o.sxrq, o.hw, o.shl, o.state, o.rq from offered o, packed
          where o.choice = 1 and (o.shl > 0 or o.age = 1) and not isWanted
          union all
          select '', '', '', place_of('拆零区'), 0, '合格', null from packed where isWanted) o
    order by nullif(expiry_day(o.sxrq), ''), o.rq, o.hw <> (select usual_place(till_batches.spid)), o.GuidPiCi;
$$;
