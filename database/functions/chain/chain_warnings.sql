-- What somebody at the shop should know of the others: lines that are cut, what that costs this server, documents that
-- wait or can't be taken, here or there, and deliveries that are being taken back.
create or replace function chain_warnings() returns table (fdmch text, djbh text, since text, matter text)
language sql stable as $$
    with matters as (
        select 1 as place, c.fdbs, '' as djbh, c.heard as since,
               case when not c.is_joined then '本店的数据是从备份恢复的，请管理员重新接入连锁'
                    when c.heard is null then '线路还没有接通过，请管理员检查两边的接入设置'
                    when c.heard < clock_timestamp() - interval '1 day' then '线路中断已超过一天，请管理员检查两边的服务器和网络'
                    else '线路中断，双方的单据和商品资料暂时不能传送，接通后自动补传' end as matter
        from chain_lines() c where not (c.is_up and c.is_joined)
        union all
        select 2, k.fdbs, '', null,
               case when k.is_lost then '线路中断太久，积压的数据已清除，自动补传不了，请管理员重新接入'
                    else format('对方没取走的数据已积压 %s GB，硬盘写满会停业，请管理员尽快接通线路', round(k.gigabytes, 1)) end
        from kept_for_lines() k where k.is_lost or k.gigabytes >= 1
        union all
        select 3, case l.sender when own_branch() then l.receiver else l.sender end, l.djbh, l.written, letter_state(l)
        from Chain_Letters l
        where l.kind = 'document' and (l.answered is null or l.fault <> '')
          and (l.fault <> '' or l.written < clock_timestamp() - interval '1 minute')
          and not is_outdated(l)
        union all
        select 3, u.fdbs, u.djbh, null, document_way(u.djbh) from untold() u where not is_elsewhere(u.fdbs)
        union all
        select 4, case l.sender when own_branch() then l.receiver else l.sender end, l.djbh, max(l.answered),
               case l.sender when own_branch() then '同意退回，请冲红这张单据；不退了，就在冲红时按“删除单据”'
                             else '对方正在退回这张单据，暂时不能收货；货已经送到的，请联系对方' end
        from Chain_Letters d cross join recalls(d.djbh) l
        where d.kind = 'recall' and d.id = l.id and l.answered is not null and l.fault = ''
          and exists (select from ywmxk y where y.djbh = l.djbh and l.content ? y.RowGuid
                      and not exists (select from ywmxk r where r.djbh = y.djbh and r.chonghRowGuid = y.RowGuid))
        group by l.sender, l.receiver, l.djbh
    )
    select coalesce(f.fdmch, m.fdbs), m.djbh, coalesce(to_char(m.since, 'YYYY-MM-DD HH24:MI'), ''), m.matter
    from matters m left join Chain_Info_FenDian f on f.fdbs = m.fdbs
    order by m.place, m.since;
$$;
