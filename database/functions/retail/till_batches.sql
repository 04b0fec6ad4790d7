create type till_batch as (GuidPiCi text, pihao text, sxrq text, hw text, shl numeric, state text);

-- The batches from which a till may sell a goods: those on the shelf before those in store, each with the earliest
-- expiry first, of one delivery those at its usual place. Loose units that are sold out come out of packs. When there are
-- none either, the newest batch: a shop that sells below zero needs one to book on, or a place when the last one has
-- expired. When all that is in stock is barred, these, each with its reason, and for loose units the packs; the same when
-- the last one was held: what the customer brings is probably one of them.
create or replace function till_batches(spid text, pihao text default '') returns setof till_batch
language plpgsql stable as $$
declare
    packed numeric;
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

    packed := units_in_packs(spid);
    return query
    with lots as (
        select b.*, rank() over (order by b.shl > 0 desc, b.state = '合格' desc) as choice,
               row_number() over (partition by b.shl > 0, b.state = '合格' order by b.rq desc, b.GuidPiCi desc) as age
        from batches_left b
        where (b.spid = till_batches.spid or packed = 0 and b.shl >= 1 and b.spid in (
                  select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = till_batches.spid))
          and b.here and starts_with(b.pihao, till_batches.pihao)),
    fresh as (
        select case when packed > 0 then place_of('拆零区')
                    when (select bool_and(l.shl <= 0 and l.state = '已过期') from lots l where l.choice = 1)
                    then usual_place(till_batches.spid) end as hw
        where till_batches.pihao = '' and not exists (select from lots l where l.choice = 1 and l.state = '合格'))
    select o.GuidPiCi, o.pihao, o.sxrq, o.hw, cast(o.shl as numeric), o.state
    from (select l.GuidPiCi, l.pihao, l.sxrq, l.hw, l.shl, l.state, l.rq from lots l
          where l.choice = 1 and (l.shl > 0 or l.age = 1) and not exists (select from fresh f where f.hw <> '')
          union all
          select '', '', '', f.hw, 0, '合格', null from fresh f where f.hw <> '') o
    order by nullif(expiry_day(o.sxrq), ''), o.rq, o.GuidPiCi;
end $$;
