-- Lists the goods below their floor or above their ceiling. What is proposed covers the sales of a period as long as
-- the one given, and at least the floor, less what is to be ordered already or on its way.
create or replace function SPSmart_StockCeilingFloorWarn(clientid text, start_rq text, end_rq text, username text,
                                                         fdbs text default '', mkbh text default 'A', out djbh_new text)
language plpgsql as $$
declare
    first_day constant text := picked_day(start_rq);
    last_day constant text := picked_day(end_rq);
begin
    if first_day > last_day then
        perform refuse(1, '开始日期不能晚于结束日期，请重新选择');
    end if;
    djbh_new := next_number('KYJ');
    insert into SmartStockUpDownWarnMaster (djbh, clientid, ywy, rq) values (djbh_new, clientid, username,
            day_in(0));
    with listed as materialized (
        select g.*, coalesce(f.kcshl, 0) as held
        from spkfk g join ordered_goods using (spid) left join sellable_stock f on f.spid = g.spid
        where coalesce(f.kcshl, 0) < g.kcxx or g.kcsx > 0 and f.kcshl > g.kcsx),
    sales as (
        select l.spid, sum(l.chkshl) as sold from splsk l
        where l.spid in (select n.spid from listed n) and l.rq between first_day and last_day
          and l.djbs = any (array(select t.djbs from trades t where t.side = 'yshye'))
        group by l.spid)
    insert into SmartStockUpDownWarnDetail (RowGuid, djbh, spid, spbh, zjm, spmch, shpgg, dw, shengccj, kcshl, kcxx,
                                            kcsx, dwmch, zhjhdanwbh, listed, bhshl)
    select new_guid(), djbh_new, g.spid, g.spbh, g.zjm, g.spmch, g.shpgg, g.dw, g.shengccj, g.held, g.kcxx, g.kcsx,
           coalesce(s.dwmch, ''), coalesce(s.danwbh, ''), coalesce(q.quantity, 0),
           case when g.held < g.kcxx then greatest(greatest(coalesce(k.sold, 0), g.kcxx) - g.held
                                                   - coalesce(q.quantity, 0), 0) else 0 end
    from listed g
    left join sales k on k.spid = g.spid
    left join goods_coming q on q.spid = g.spid
    left join lateral last_purchase(g.spid) s on true;
end $$;
