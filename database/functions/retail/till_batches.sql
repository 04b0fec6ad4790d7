create type till_batch as (GuidPiCi text, pihao text, sxrq text, hw text, shl numeric, state text);

-- The batches from which a till may sell a goods: those on the shelf before those in store, each with the earliest
-- expiry first, of one delivery those at its usual place. When nothing is in stock, the newest batch: a shop that sells
-- below zero needs one to book on. When all that is in stock is barred, these, each with its reason. Loose units that
-- were never in stock, or are all barred, come out of packs: then there is no batch yet, but a place.
create or replace function till_batches(spid text, pihao text default '') returns setof till_batch
language plpgsql stable as $$
begin
    return query
    select b.GuidPiCi, b.pihao, b.sxrq, b.hw, cast(b.shl as numeric), b.state
    from usable_batches('till', till_batches.spid) b
    where b.shl > 0 and starts_with(b.pihao, till_batches.pihao)
    order by not b.displays, nullif(expiry_day(b.sxrq), ''), b.rq,
             case when count(*) over () > 1 then b.hw <> (select usual_place(till_batches.spid)) end, b.GuidPiCi;
    if found then
        return;
    end if;

    return query
    with lots as (
        select b.*, rank() over (order by b.shl > 0 desc, b.state = '合格' desc) as choice,
               row_number() over (partition by b.shl > 0, b.state = '合格' order by b.rq desc, b.GuidPiCi desc) as age
        from batches_left b
        where b.spid = till_batches.spid and b.here and starts_with(b.pihao, till_batches.pihao)),
    packed as (
        select till_batches.pihao = '' and not exists (select from lots l where l.choice = 1 and l.state = '合格')
               and units_in_packs(till_batches.spid) > 0 as isWanted)
    select o.GuidPiCi, o.pihao, o.sxrq, o.hw, cast(o.shl as numeric), o.state
    from (select l.GuidPiCi, l.pihao, l.sxrq, l.hw, l.shl, l.state, l.rq from lots l, packed
          where l.choice = 1 and (l.shl > 0 or l.age = 1) and not isWanted
          union all
          select '', '', '', place_of('拆零区'), 0, '合格', null from packed where isWanted) o
    order by nullif(expiry_day(o.sxrq), ''), o.rq, o.GuidPiCi;
end $$;
