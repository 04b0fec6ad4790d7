-- Makes the bill that pays back the chosen lines of one sale. One whose money is on its way by phone goes on. `rest` is
-- what refund_due asks for, how many pieces of the sale were there ("left") when it was reckoned, and how many fewer
-- count by now for what members get only so often ("limited"). A sale with offers isn't paid back without it: who says
-- so knows what the rest costs.
create or replace function SBP_ls_pos_RefundTally(
    clientid text, xiaoph_old text, ktid text, ZhyID text, bzname text, fdbs text, mkbh text default 'A',
    rest jsonb default null, out djbh_new text, out lshh_new text)
language plpgsql as $$
declare
    sale retmast;
    line record;
    due numeric;
    member Base_Info_Card; -- the card may have another number since
begin
    -- A refund goes back into what the sale took out of the stock.
    perform post_bill(m.lshh) from pos_mast m where m.xiaoph = SBP_ls_pos_RefundTally.xiaoph_old and m.djlx <> '814';
    select * into sale from retmast m where m.xiaoph = SBP_ls_pos_RefundTally.xiaoph_old and m.djlx <> '814';
    if not found then
        perform refuse(2, format('没有小票号为 %s 的销售，请重新选择小票', xiaoph_old));
    elsif not exists (select from temp_posRefundmxls t where t.clientid = SBP_ls_pos_RefundTally.clientid) then
        perform refuse(1, '没有选择退货商品，请先查询并选择退货明细');
    elsif exists (select from temp_posRefundmxls t
                  where t.clientid = SBP_ls_pos_RefundTally.clientid and t.xiaoph <> sale.xiaoph) then
        perform refuse(6, '一次只能退同一张小票的商品，请删除其他小票的明细');
    end if;
    if rest is null and sale.cuxiao is not null then
        perform refuse(6, format('小票 %s 有促销商品，留下的商品要重新计价，请在“零售POS退货”里退货', sale.xiaoph));
    end if;
    select m.djbh, m.lshh into djbh_new, lshh_new from tmp_pos_mast m
    where m.djlx = '814' and not is_paid(m.lshh) and (mobile_order(m.lshh)).order_sn is not null
      and exists (select from tmp_pos_mxls l where (l.lshh, l.sale_xiaoph) = (m.lshh, sale.xiaoph));
    if found then
        if exists (select from tmp_pos_mast m where m.lshh = lshh_new and m.sktid <> upper(SBP_ls_pos_RefundTally.ktid))
            or (select jsonb_object_agg(l.sale_plh, -l.shl) from tmp_pos_mxls l where l.lshh = lshh_new)
               <> (select jsonb_object_agg(t.plh, t.shl) from (select s.plh, sum(s.shl) as shl from temp_posRefundmxls s
                                                               where s.clientid = SBP_ls_pos_RefundTally.clientid
                                                               group by s.plh) t) then
            perform refuse(3, format('小票 %s 有一笔手机退款还没有结果，完成以后才能再退', sale.xiaoph));
        end if;
        return;
    end if;
    for line in select t.spbh, t.spmch, min(t.shl) as least, sum(t.shl) as shl, coalesce(max(f.shl), 0) as open,
                       max(s.spid) as spid
                from temp_posRefundmxls t left join refundable(sale.xiaoph) f on f.plh = t.plh
                left join retmxls s on (s.lshh, s.plh) = (f.lshh, f.plh)
                where t.clientid = SBP_ls_pos_RefundTally.clientid group by t.plh, t.spbh, t.spmch loop
        if line.least <= 0 then
            perform refuse(1, format('商品“%s %s”的退货数量必须大于零', line.spbh, line.spmch));
        elsif line.shl > line.open then
            perform refuse(5, format('商品“%s %s”只剩 %s 可退，请减少退货数量', line.spbh, line.spmch, trim_scale(line.open)));
        elsif mod(line.shl, 1) <> 0 and mod(line.open - line.shl, 1) <> 0 and not sold_in_parts(line.spid) then
            perform refuse(1, format('商品“%s %s”不拆零销售，退货数量必须是整数', line.spbh, line.spmch));
        end if;
    end loop;

    -- another cashier may pay hers in another client of the till
    perform discard_till_bill(m.lshh) from tmp_pos_mast m
    where (m.sktid, m.djlx, m.shkyid) = (upper(SBP_ls_pos_RefundTally.ktid), '814', SBP_ls_pos_RefundTally.ZhyID)
      and not is_paid(m.lshh);
    select b.djbh, b.lshh into djbh_new, lshh_new from open_till_bill('814', 'XSQ', ktid, fdbs) b;
    -- What has to go back where it came from does so also when the shop takes no more of it.
    insert into tmp_pos_jels (lshh, RowID, jsfsid, jsfsmch)
    select lshh_new, (select max(j.RowID) from tmp_pos_jels j where j.lshh = lshh_new) + row_number() over (), z.jsfsid,
           z.jsfsmch
    from zhbuzl z
    where z.jsfsid in (select o.jsfsid from owed_back(sale.xiaoph) o)
      and z.jsfsid not in (select j.jsfsid from tmp_pos_jels j where j.lshh = lshh_new);
    perform copy_rows('retmxls', 'tmp_pos_mxls', 'lshh', sale.lshh,
                      jsonb_build_object('lshh', lshh_new, 'sktid', upper(ktid), 'xiaoph', '',
                                         'sale_xiaoph', sale.xiaoph));
    -- What the sale has booked is taken back: goods, rebate and round-off.
    update tmp_pos_mxls l
    set sale_plh = l.plh, shl = -t.shl, xiangoushl = -round(l.xiangoushl * t.shl / l.shl, 2), ysje = -p.ysje,
        sshje = -p.sshje, je = -p.je, she = p.je - p.sshje, yhje = -p.yhje,
        zhkje = p.sshje - p.ysje, chbje = -round(l.chbdj * t.shl, 2), ml = round(l.chbdj * t.shl, 2) - p.je
    from (select s.plh, sum(s.shl) as shl from temp_posRefundmxls s
          where s.clientid = SBP_ls_pos_RefundTally.clientid group by s.plh) t
    cross join lateral refund_part(sale.xiaoph, t.plh, t.shl) p
    where l.lshh = lshh_new and l.plh = t.plh;
    delete from tmp_pos_mxls l
    where l.lshh = lshh_new
      and not exists (select from temp_posRefundmxls t
                      where (t.clientid, t.plh) = (SBP_ls_pos_RefundTally.clientid, l.plh));
    perform number_till_lines(lshh_new);
    update tmp_pos_mxls l
    set xiangoushl = case when l.plh = (select min(t.plh) from tmp_pos_mxls t where (t.lshh, t.spid) = (l.lshh, l.spid))
                          then coalesce(cast(rest -> 'limited' ->> l.spid as numeric), 0) else 0 end
    where l.lshh = lshh_new and rest is not null;
    update tmp_pos_mast m set cuxiao = rest where m.lshh = lshh_new;
    due := refund_due(lshh_new, sale.xiaoph);
    select * into member from Base_Info_Card c where c.CardID = sale.cardid and c.beactive = '是';
    -- More than cents between that and the lines is an offer: kept back because the rest hasn't earned it, or given again
    -- because that comes back, too. The lines bear it like a rebate, and no cents of one are left.
    update tmp_pos_mxls l set yhje = s.yhje
    from (select sum(t.sshje) + due as money, sum(t.yhje) as rebate, sum(t.sshje) as listed from tmp_pos_mxls t
          where t.lshh = lshh_new) o
    cross join lateral refund_shares(lshh_new, round(o.money, 1) - o.listed) s
    where l.RowID = s.RowID and l.lshh = lshh_new and abs(o.money - o.rebate) > 0.1;
    update tmp_pos_mast m
    set cardid = sale.cardid, CardCode = coalesce(member.CardCode, sale.CardCode),
        CardName = coalesce(member.CardName, sale.CardName), idcard = sale.idcard, idcardName = sale.idcardName, lxrdh = sale.lxrdh, bm = sale.bm, xshyid = sale.xshyid, xshy = sale.xshy, xshy2 = sale.xshy2,
        bzname = SBP_ls_pos_RefundTally.bzname, shkyid = SBP_ls_pos_RefundTally.ZhyID,
        shky = staff_name(SBP_ls_pos_RefundTally.ZhyID),
        (ysje, sshje, yhje, moling, zhkje, mxls_count) = (
            select sum(l.ysje), -due, sum(l.yhje), sum(l.sshje - l.yhje) + due, sum(l.ysje) + due, count(*)
            from tmp_pos_mxls l where l.lshh = lshh_new)
    where m.lshh = lshh_new;
end $$;
