-- Several doses of a herbal prescription: the quantities of its herbs times the new number, divided by the old one. What
-- is bought beside them stays as it is; a bill without herbs is bought several times as a whole. Gifts come anew
-- with what earns them, and pieces that an offer or another batch has put into a line of their own go back to the
-- others, unless the cashier has chosen their batch. The bill itself says how many doses it has: after a lost answer its
-- screen may know another number.
create or replace function SBP_ls_rq_copys(
    lshh text, djlx text, djbs text, ktid text, fdbs text, mkbh text, copys numeric, oldcopys numeric) returns void
language plpgsql as $$
declare
    odd record;
    herbs constant boolean := exists (select from tmp_pos_mxls l
                                      where l.lshh = SBP_ls_rq_copys.lshh and l.gsp_yshshx = '中药');
begin
    if copys is null or copys < 1 or copys <> trunc(copys) or coalesce(oldcopys, 0) < 1 then
        perform refuse(1, '购买份数必须是不小于 1 的整数，请重新填写');
    end if;
    oldcopys := coalesce((select nullif(m.copys, 0) from tmp_pos_mast m where m.lshh = SBP_ls_rq_copys.lshh), oldcopys);
    if oldcopys = copys then
        return;
    end if;
    delete from tmp_pos_mxls l where l.lshh = SBP_ls_rq_copys.lshh and l.is_zengpin = '是';
    with whole as (
        select min(l.RowID) as first, array_agg(l.RowID) as all, sum(l.shl) as shl,
               string_agg(l.msfx_TraceCode, '' order by l.plh) as codes
        from tmp_pos_mxls l where l.lshh = SBP_ls_rq_copys.lshh and (l.gsp_yshshx = '中药' or not herbs)
        group by l.spid, case when l.is_xuanpihao = '是' then l.GuidPiCi end, l.cxfabh, l.zhengdankoul, l.is_buyongka,
                 case when l.is_gaijia = '是' and l.zhengdankoul = 100 then l.dj end
        having count(*) > 1 and not bool_and(doses_fit(l.gsp_yshshx, l.shl, SBP_ls_rq_copys.oldcopys))),
    others as (delete from tmp_pos_mxls l using whole w where l.RowID = any (w.all) and l.RowID <> w.first)
    update tmp_pos_mxls l set (shl, msfx_TraceCode) = (w.shl, w.codes) from whole w where l.RowID = w.first;
    select goods_label(l.spid) as goods, trim_scale(l.shl) as pieces into odd from tmp_pos_mxls l
    where l.lshh = SBP_ls_rq_copys.lshh and (l.gsp_yshshx = '中药' or not herbs)
      and not doses_fit(l.gsp_yshshx, l.shl, SBP_ls_rq_copys.oldcopys)
    order by l.plh limit 1;
    if found then
        perform refuse(1, format('%s现在是 %s，按份购买时每份必须是整数。请先把数量改成%s，再填写份数', odd.goods, odd.pieces,
                                 case when oldcopys = 1 then '整数' else format(' %s 的倍数', trim_scale(oldcopys)) end));
    end if;
    update tmp_pos_mxls l set shl = trim_scale(l.shl / SBP_ls_rq_copys.oldcopys * SBP_ls_rq_copys.copys)
    where l.lshh = SBP_ls_rq_copys.lshh and l.is_zengpin <> '是' and (l.gsp_yshshx = '中药' or not herbs);
    update tmp_pos_mast m set copys = SBP_ls_rq_copys.copys where m.lshh = SBP_ls_rq_copys.lshh;
    perform price_till_line(lshh);
end $$;
