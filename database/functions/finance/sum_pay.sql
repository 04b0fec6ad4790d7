-- What each line of a pay sheet comes to.
create or replace function sum_pay(clientid text) returns void
language sql as $$
    update temp_ZhiYuan_PaySheetDetail d set TiCheng = c.share, TotalPay = c.total, RealPay = c.total - SocialInsurance - OtherSubtract
    from (select e.dj_sn, s.share, e.BasePay + e.PostPay + e.Allowance + s.share + e.OtherAdd as total
          from temp_ZhiYuan_PaySheetDetail e, lateral (select round(e.SaleMoney * e.TiChengRate / 100, 2) as share) s
          where e.clientid = sum_pay.clientid) c
    where d.clientid = sum_pay.clientid and d.dj_sn = c.dj_sn
$$;
