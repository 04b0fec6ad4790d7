-- Certificates of a partner that have expired (code 1, but 0 for what only ends old business) or end within 60 days (0).
-- No row when all are in order.
create or replace function partner_verdict(rule S_BillPosting, head jsonb, dwbh text)
returns table (code integer, message text)
language sql stable as $$
    select case when expired(c.until) and begins_business(rule, head) then 1 else 0 end,
           format('单位“%s”的%s有效期至 %s，%s', d.dwmch, c.certificate, c.until,
                  case when not expired(c.until) then '即将到期'
                       when begins_business(rule, head) then '已经过期，请先更新证照'
                       else '已经过期，更新证照以前不能做新的业务' end)
    from mchk d
    cross join lateral (values ('营业执照', expiry_day(d.yyzzyxq)), ('药品许可证', expiry_day(d.xkzyxq)),
                               ('器械许可证', expiry_day(d.qxxkzyxq)), ('质量保证协议', expiry_day(d.zbxyyxq)),
                               ('法人委托书', expiry_day(d.wtsyxq))) c(certificate, until)
    where d.dwbh = partner_verdict.dwbh and expired(c.until, 60)
    order by c.until;
$$;
