-- What the main window warns of after a login: stock and certificates that run out soon, as far as the user's level
-- sees them, and what doesn't reach the other shops. A level sees what begins with it. What has been taken off the
-- shelf to go back or to be destroyed needs no warning any more.
create or replace function GSP_sxrq180(tmpzydengji text, out ZhuangTai text, out MsgCation text)
language sql stable as $$
    select case when s.expired > 0 then '锁定' when s.expiring + c.certificates + w.unsent > 0 then '提示' else '' end,
           concat_ws('，',
               case when s.expired > 0 then format('有%s个批次的商品已经过期，请立即下架处理', s.expired) end,
               case when s.expiring > s.expired then format('有%s个批次的商品将在180天内到期', s.expiring - s.expired) end,
               case when c.certificates > 0 then format('有%s个往来单位证照将在60天内到期或已过期', c.certificates) end,
               case when w.unsent > 0 then format('与其他门店的传送有%s条预警', w.unsent) end)
    from (select count(*) filter (where expired(y.sxrq)) as expired, count(*) as expiring
          from GSP_sxrqyj y where starts_with(y.zydengji, coalesce(tmpzydengji, ''))
            and y.huowname not in (select h.huowname from places h where h.hwlx in ('不合格品区', '退货区'))) s,
         (select count(*) as certificates from GSP_danwei_zhengzhao_yj) c,
         (select count(*) as unsent from chain_warnings()) w;
$$;
