-- Certificates of a partner that have expired (code 1) or end within 60 days (0). No row when all are in order.
create or replace function partner_verdict(dwbh text) returns table (code integer, message text)
language sql stable as $$
    select case when expired(c.until) then 1 else 0 end,
           format('单位“%s”的%s有效期至 %s，%s', d.dwmch, c.certificate, c.until,
                  case when expired(c.until) then '已经过期，请先更新证照' else '即将到期' end)
    from mchk d
    cross join lateral (values ('营业执照', expiry_day(d.yyzzyxq)), ('药品许可证', expiry_day(d.xkzyxq)),
                               ('器械许可证', expiry_day(d.qxxkzyxq)), ('质量保证协议', expiry_day(d.zbxyyxq)),
                               ('法人委托书', expiry_day(d.wtsyxq))) c(certificate, until)
    where d.dwbh = partner_verdict.dwbh and expired(c.until, 60)
    order by c.until;
$$;
