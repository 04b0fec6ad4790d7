-- Posts a count sheet of either kind: what was counted too little leaves the stock at the sheet's price, what was too
-- much comes in. Today's stock changes by the difference, so what was sold since the count stays right. Lines that
-- nobody counted change nothing.
create or replace function post_count(djbh text, username text default '', bm text default '', ywy text default '',
                                      fdbs text default '', rq text default '') returns void
language plpgsql as $$
declare
    total numeric;
    cost numeric;
begin
    perform lock_for_posting(djbh);
    if exists (select from cwk c where c.djbh = post_count.djbh) then
        perform refuse(3, format('盘点单 %s 已经记账，不能重复记账', djbh));
    end if;
    perform post_differences(djbh, null, username, bm, ywy);
    select sum(round(l.psshl * l.chbdj, 2)) into total from looks l
    where l.djbh = post_count.djbh and l.psshl is not null;
    if total is null then
        perform refuse(1, format('盘点单 %s 还没有录入实盘数量，请先录入', djbh));
    end if;
    select coalesce(sum(s.chkje), 0) into cost from splsk s where s.djbh = post_count.djbh;
    insert into cwk (djbh, djbs, djlx, rq, zhy, je, hsje, chbje, ml, bm, ywy, username, fdbs, zydengji)
    select djbh, 'CPD', case when exists (select from pdhz h where h.djbh = post_count.djbh) then '324' else '323' end,
           coalesce(nullif(post_count.rq, ''), booking_day()), '盘点记账',
           total, total, cost, -cost, bm, ywy, username, fdbs, data_level(username);
    perform show_looks(djbh);
    perform write_log(username, '商品盘点', '盘点记账 ' || djbh, fdbs);
end $$;
