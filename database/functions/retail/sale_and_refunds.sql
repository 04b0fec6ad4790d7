-- A sale by its slip number, with all that was paid back of it.
create or replace function sale_and_refunds(xiaoph text) returns setof sold_bills
language sql stable as $$
    select m.* from sold_bills m where m.xiaoph = sale_and_refunds.xiaoph and m.djlx <> '814'
    union all
    select r.* from sold_bills r
    where r.lshh in (select l.lshh from sold_lines l
                     where l.sale_xiaoph = sale_and_refunds.xiaoph and l.sale_xiaoph <> '');
$$;
