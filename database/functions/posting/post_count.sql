-- Posts a count sheet of either kind: what was counted too little leaves the stock at the sheet's amount, what was too much
-- comes in. Today's stock changes by the difference, so what was sold since the count stays right. Lines that nobody
-- counted change nothing.
create or replace function post_count(djbh text, username text default '', bm text default '', ywy text default '', fdbs text default '',
                                      rq text default '') returns void
language plpgsql as $$
declare
    line record;
    lot record;
    entry record;
    open numeric;
    amount numeric;
    part numeric;
    total numeric := 0;
    cost numeric := 0;
    counted integer := 0;
    old boolean;
begin
    perform lock_for_posting(djbh, spids => array(select c.spid from counted_lines(djbh) c));
    if exists (select from cwk c where c.djbh = post_count.djbh) then
        perform refuse(3, format('盘点单 %s 已经记账，不能重复记账', djbh));
    end if;
    perform follow_books(djbh);
    old := exists (select from pdhz h where h.djbh = post_count.djbh);
    for line in select * from counted_lines(djbh) loop
        counted := counted + 1;
        open := line.psshl;
        amount := line.psje;
        total := total + line.psje;
        continue when open = 0;
        for lot in select * from pick_batches('count', line.spid, line.hw, line.psshl, '', line.pihao) loop
            part := case when lot.quantity = open then amount else round(line.psje * lot.quantity / line.psshl, 2) end;
            select * into entry from move_stock(
                djbh, line.dj_sn, line.spid, line.hw, chkshl => lot.quantity, chkje => part, GuidPiCi => lot.batch,
                about => jsonb_build_object('pihao', line.pihao, 'sxrq', line.sxrq, 'baozhiqi', line.baozhiqi, 'bm', bm, 'ywy', ywy,
                                            'username', username, 'zhy', '盘点记账'));
            open := open - lot.quantity;
            amount := amount - part;
            cost := cost + entry.cost;
        end loop;
    end loop;
    if counted = 0 then
        perform refuse(1, format('盘点单 %s 还没有录入实盘数量，请先录入', djbh));
    end if;
    insert into cwk (djbh, djbs, djlx, rq, zhy, je, hsje, chbje, ml, bm, ywy, username, fdbs, zydengji)
    select djbh, 'CPD', case when old then '324' else '323' end,
           coalesce(nullif(post_count.rq, ''), to_char(clock_timestamp(), 'yyyy-mm-dd')), '盘点记账',
           total, total, cost, -cost, bm, ywy, username, fdbs, data_level(username);
    perform write_log(username, '商品盘点', '盘点记账 ' || djbh, fdbs);
end $$;
