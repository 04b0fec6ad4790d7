-- The five rules that points always have; one that is missing begins with one point a yuan.
create or replace function points_levels() returns void
language sql as $$
    insert into CuXiao_jfbs_Rule (youxj, FangAnCode, FangAnName, QueryCondition, Rmark)
    select l.youxj, 'jfbs' || l.youxj, l.name, l.condition, l.name
    from (values (1, '积分日缺省积分倍数', '全部'), (2, '中药积分倍数', '中药'), (3, '商品毛利率低于设定值积分倍数', '18'),
                 (4, '商品特殊积分倍数设置', '自定义'), (5, '特价商品积分倍数', '特价商品')) l(youxj, name, condition)
    on conflict do nothing;
$$;
