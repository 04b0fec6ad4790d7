-- What somebody at the shop should know of the others: lines that are cut, documents that wait or can't be taken, here
-- or there, and deliveries that may be taken back now.
create or replace function chain_warnings() returns table (fdmch text, djbh text, since text, matter text)
language sql stable as $$
    with matters as (
        select 1 as place, c.fdbs, '' as djbh, c.heard as since, '线路中断，双方的单据和商品资料暂时不能传送，接通后自动补传' as matter
        from chain_lines() c where not c.is_up
        union all
        select 2, case l.sender when own_branch() then l.receiver else l.sender end, l.djbh, l.written, letter_state(l)
        from Chain_Letters l
        where l.kind = 'document' and (l.answered is null or l.fault <> '')
          and (l.fault <> '' or l.written < clock_timestamp() - interval '1 minute')
          and not is_outdated(l)
        union all
        select 3, l.receiver, l.djbh, l.answered, '同意退回，请冲红这张单据'
        from Chain_Letters l
        where l.kind = 'recall' and l.sender = own_branch() and l.answered is not null and l.fault = ''
          and exists (select from ywmxk y where y.djbh = l.djbh and y.is_chonghong <> '是' and l.content ? y.RowGuid)
            and not is_outdated(l)
    )
    select coalesce(f.fdmch, m.fdbs), m.djbh, coalesce(to_char(m.since, 'YYYY-MM-DD HH24:MI'), ''), m.matter
    from matters m left join Chain_Info_FenDian f on f.fdbs = m.fdbs
    order by m.place, m.since;
$$;
