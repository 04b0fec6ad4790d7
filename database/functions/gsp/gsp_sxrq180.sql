-- What the main window warns of after a login: stock and certificates that run out soon, as far as the user's level sees
-- them. A level sees what begins with it.
create or replace function GSP_sxrq180(tmpzydengji text, out ZhuangTai text, out MsgCation text)
language plpgsql stable as $$
declare
    expired integer;
    expiring integer;
    certificates integer;
begin
    select count(*) filter (where expired(s.sxrq)), count(*)
    into expired, expiring
    from GSP_sxrqyj s where starts_with(s.zydengji, coalesce(tmpzydengji, ''));
    select count(*) into certificates from GSP_danwei_zhengzhao_yj;

    ZhuangTai := case when expired > 0 then '锁定' when expiring + certificates > 0 then '提示' else '' end;
    MsgCation := concat_ws('，',
        case when expired > 0 then format('有%s个批次的商品已经过期，请立即下架处理', expired) end,
        case when expiring > expired then format('有%s个批次的商品将在180天内到期', expiring - expired) end,
        case when certificates > 0 then format('有%s个往来单位证照将在60天内到期或已过期', certificates) end);
end $$;
