-- Puts a goods on the list of what has to be ordered, or raises what stands there. Once for each line that asks for it.
-- Says whether the goods was on the list before.
create or replace function quote_goods(RowGuid text, spid text, bhshl numeric, beizhu text default '',
                                       dwmch text default '', zhjhdanwbh text default '') returns boolean
language plpgsql as $$
declare
    supplier mchk;
begin
    perform pg_advisory_xact_lock(hashtext('quote list'));
    if call_once(RowGuid) is not null then
        return false;
    end if;
    update SmartQuoteGoodsSumList q set bhshl = q.bhshl + quote_goods.bhshl
    where q.RowID = (select min(o.RowID) from SmartQuoteGoodsSumList o
                     where o.spid = quote_goods.spid and o.OrderGoodsState = '1未订货');
    if found then
        return true;
    end if;
    if coalesce(quote_goods.dwmch, '') = '' then
        select * into supplier from last_purchase(spid);
    end if;
    insert into SmartQuoteGoodsSumList (spid, spbh, zjm, spmch, shpgg, dw, shengccj, gsp_yshshx, hshjj, kcshl, kcxx,
                                        kcsx, bhshl, beizhu, dwmch, zhjhdanwbh, OrderGoodsState)
    select g.spid, g.spbh, g.zjm, g.spmch, g.shpgg, g.dw, g.shengccj, g.gsp_yshshx, g.hshjj, coalesce(f.kcshl, 0),
           g.kcxx, g.kcsx,
           quote_goods.bhshl, quote_goods.beizhu, coalesce(nullif(quote_goods.dwmch, ''), supplier.dwmch, ''),
           coalesce(nullif(quote_goods.zhjhdanwbh, ''), supplier.danwbh, ''), '1未订货'
    from spkfk g left join sellable_stock f on f.spid = g.spid where g.spid = quote_goods.spid;
    return false;
end $$;
