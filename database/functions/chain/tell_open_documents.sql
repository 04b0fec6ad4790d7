-- A shop joins: it is told of the deliveries and requests that nobody has told it of.
create or replace function tell_open_documents() returns void
language sql as $$
    select tell_shop(o.djbh)
    from (select c.djbh, c.to_fdbs from cwk c
          where c.from_fdbs = own_branch() and c.is_zx = '否' and c.dj_chonghong = '否'
            and (rule_of(c.djbh)).movement = 'send'
          union all select h.djbh, h.to_fdbs from rec_ftphhz h where h.fdbs = own_branch() and h.is_zx = '否') o
    where is_elsewhere(o.to_fdbs) and not exists (select from Chain_Letters l where l.djbh = o.djbh)
    order by o.djbh;
$$;
