-- The rewards for large bills that run today, in the shops that give them.
create or replace function large_bills(day text, fdbs text) returns jsonb
language plpgsql stable as $$
begin
    return (select coalesce(jsonb_agg(jsonb_build_object(
               'priority', p.youxj, 'name', p.PromotionName, 'reached', p.MeetMoney, 'off',
               coalesce(p.SubtractMoney, 0),
               'rate', coalesce(nullif(p.DiscountRate, 0), 100)) order by p.RowID), '[]')
    from Retail_Promotion_MeetMoney p
    where coalesce(p.fdbs, '') in ('', large_bills.fdbs)
      and case when large_bills.day between coalesce(p.cxksrq, '') and coalesce(nullif(p.cxjsrq, ''), '9999')
               then setting('零售控制', '启用满一定金额优惠促销', '否') = '是' end);
end $$;
