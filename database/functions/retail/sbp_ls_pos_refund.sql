-- Finds what a customer brings back: 小票号 gives the sales of the day whose slip number ends so, 商品 the goods sold that
-- day.
create or replace function SBP_ls_pos_Refund(
    BeginDate text, SelectItem text, InputParam text, fdbs text, mkbh text default 'A')
returns table (xiaoph text, spid text, spmch text, shpgg text, shengccj text)
language sql stable as $$
    select m.xiaoph, null, null, null, null
    from sold_bills m
    where SelectItem = '小票号' and m.rq = BeginDate and m.djlx <> '814'
      and right(m.xiaoph, length(trim(InputParam))) = upper(trim(InputParam))
    union all
    select null, g.spid, g.spmch, g.shpgg, g.shengccj
    from spkfk g
    where SelectItem = '商品'
      and is_found(g, trim(InputParam))
      and exists (select from sold_lines l join sold_bills m on m.lshh = l.lshh
                  where l.spid = g.spid and l.rq = BeginDate and l.shl > 0 and m.djlx <> '814')
    order by 1 desc, 3;
$$;
