-- Deliveries and requests that wait for another shop, which nobody has told it of.
create or replace function untold() returns table (djbh text, fdbs text)
language sql stable as $$
    select o.djbh, o.to_fdbs
    from (select c.djbh, c.to_fdbs from cwk c
          where c.djbs in (select b.djbs from S_BillPosting b where b.movement = 'send')
            and c.from_fdbs = own_branch() and c.is_zx = '否' and c.dj_chonghong = '否'
          union all select h.djbh, h.to_fdbs from rec_ftphhz h where h.fdbs = own_branch() and h.is_zx = '否') o
    where o.to_fdbs not in ('', own_branch()) and exists (select from Chain_Lines)
      and not exists (select from Chain_Letters l where l.djbh = o.djbh);
$$;
