-- The best reward of a priority that the bill's amount reaches, as a rebate.
create or replace function SPRetail_Promotion_MeetMoney(
    lshh text, djbh text, youxj integer, fdbs text, mkbh text default 'A', out lscx_sshje numeric, out Remark text,
    out lscx_yhje numeric)
language plpgsql stable as $$
declare
    whole numeric;
    counted numeric;
begin
    select coalesce(sum(l.sshje), 0), coalesce(sum(l.sshje) filter (where earns_rebate(l)), 0) into whole, counted
    from tmp_pos_mxls l where l.lshh = SPRetail_Promotion_MeetMoney.lshh;

    select r.reward, format('%s：满 %s 元，优惠 %s 元', r.PromotionName, as_money(r.MeetMoney), r.reward) into lscx_yhje, Remark
    from (select p.PromotionName, p.MeetMoney,
                 least(counted, round(coalesce(p.SubtractMoney, 0)
                       + counted * (100 - coalesce(nullif(p.DiscountRate, 0), 100)) / 100, 2)) as reward
          from Retail_Promotion_MeetMoney p
          where p.youxj = SPRetail_Promotion_MeetMoney.youxj and counted > 0 and counted >= p.MeetMoney
            and to_char(current_date, 'yyyy-mm-dd') between coalesce(p.cxksrq, '') and coalesce(nullif(p.cxjsrq, ''), '9999')
            and coalesce(p.fdbs, '') in ('', SPRetail_Promotion_MeetMoney.fdbs)) r
    where r.reward > 0 order by r.reward desc limit 1;
    lscx_yhje := coalesce(lscx_yhje, 0);
    lscx_sshje := whole - lscx_yhje;
    Remark := coalesce(Remark, '');
end $$;
