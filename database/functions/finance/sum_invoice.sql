-- What the documents of an invoice come to: always the sums of their chosen lines.
create or replace function sum_invoice(clientid text) returns void
language sql as $$
    update temp_fapiao_hz h set kaipze = s.hsje, je = s.je, she = s.she
    from (select d.djbh, coalesce(sum(l.hsje), 0) as hsje, coalesce(sum(l.je), 0) as je, coalesce(sum(l.she), 0) as she
          from temp_fapiao_hz d left join temp_fapiao_mx l on (l.clientid, l.djbh, l.xzflag) = (d.clientid, d.djbh, 1)
          where d.clientid = sum_invoice.clientid group by d.djbh) s
    where h.clientid = sum_invoice.clientid and h.djbh = s.djbh
$$;
