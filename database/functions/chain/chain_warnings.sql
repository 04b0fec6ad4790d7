-- What somebody at the shop should know of the others: lines that are cut, documents that wait or can't be taken, here or there, and
-- deliveries that may be taken back now.
create or replace function chain_warnings() returns table (fdmch text, djbh text, since text, matter text)
language sql stable as $$
    with letters as (
        select l as letter, lead(l.id) over (partition by l.sender, l.receiver, l.djbh, l.kind order by l.serial) is null as is_last
        from Chain_Letters l
        where l.kind <> 'answer' and l.djbh in (select w.djbh from Chain_Letters w where w.answered is null or w.fault <> ''
                                                union select r.djbh from Chain_Letters r where r.kind = 'recall')
    ), matters as (
        select 1 as place, c.fdbs, '' as djbh, c.heard as since, '线路中断，双方的单据和商品资料暂时不能传送，接通后自动补传' as matter
        from chain_lines() c where not c.is_up
        union all
        select 2, case (letter).sender when own_branch() then (letter).receiver else (letter).sender end, (letter).djbh, (letter).written,
               letter_state(letter)
        from letters where is_last and (letter).kind = 'document' and ((letter).fault <> '' or (letter).answered is null and (letter).written < clock_timestamp() - interval '1 minute')
        union all
        select 3, (letter).receiver, (letter).djbh, (letter).answered, '同意退回，请冲红这张单据'
        from letters
        where is_last and (letter).kind = 'recall' and (letter).sender = own_branch() and (letter).answered is not null and (letter).fault = ''
          and exists (select from ywmxk y where y.djbh = (letter).djbh and y.is_chonghong <> '是' and (letter).content ? y.RowGuid)
    )
    select coalesce(f.fdmch, m.fdbs), m.djbh, coalesce(to_char(m.since, 'YYYY-MM-DD HH24:MI'), ''), m.matter
    from matters m left join Chain_Info_FenDian f on f.fdbs = m.fdbs
    order by m.place, m.since;
$$;
