-- Lists the goods below their floor or above their ceiling. What is proposed covers the sales of a period as long as the
-- one given, and at least the floor, less what is to be ordered already or on its way.
create or replace function SPSmart_StockCeilingFloorWarn(clientid text, start_rq text, end_rq text, username text, fdbs text default '',
                                                         mkbh text default 'A', out djbh_new text)
language plpgsql as $$
declare
    first_day constant text := picked_day(start_rq);
    last_day constant text := picked_day(end_rq);
begin
    if first_day > last_day then
        perform refuse(1, '开始日期不能晚于结束日期，请重新选择');
    end if;
    djbh_new := next_number('KYJ');
    insert into SmartStockUpDownWarnMaster (djbh, clientid, ywy, rq) values (djbh_new, clientid, username, to_char(clock_timestamp(), 'yyyy-mm-dd'));
    insert into SmartStockUpDownWarnDetail (RowGuid, djbh, spid, spbh, zjm, spmch, shpgg, dw, shengccj, kcshl, kcxx, kcsx, dwmch, zhjhdanwbh, listed, bhshl)
    select new_guid(), djbh_new, g.spid, g.spbh, g.zjm, g.spmch, g.shpgg, g.dw, g.shengccj, n.held, g.kcxx, g.kcsx,
           coalesce(s.dwmch, ''), coalesce(s.danwbh, ''), n.listed,
           case when n.held < g.kcxx then greatest(greatest(coalesce(k.sold, 0), g.kcxx) - n.held - n.listed, 0) else 0 end
    from spkfk g join ordered_goods using (spid)
    left join sellable_stock() f on f.spid = g.spid
    cross join lateral (select coalesce(f.kcshl, 0) as held, quoted_quantity(g.spid) as listed) n
    left join (select l.spid, sum(l.chkshl) as sold from splsk l where left(l.djbh, 3) in (select t.djbs from trades t where t.side = 'yshye') and l.rq between first_day and last_day group by l.spid) k on k.spid = g.spid
    cross join lateral last_purchase(g.spid) s
    where n.held < g.kcxx or g.kcsx > 0 and n.held > g.kcsx;
end $$;
