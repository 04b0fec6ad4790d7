-- What speaks against taking a quantity out of a location or batch. use as in pick_batches.
-- code 1 refuses and 0 only warns, both with message and detail; 2 has nothing to say. refusal is the code for
-- refuse(). Stock that paid bills still wait to take counts as gone; at the till, packs that can be split count as
-- stock.
create or replace function stock_verdict(use text, spid text, hw text, GuidPiCi text, pihao text, shl numeric,
                                         out message text, out detail text, out code integer, out refusal integer)
language plpgsql as $$
declare
    lot batches_left;
    next batches_left;
    goods spkfk;
    place text;
    held numeric;
    allowed boolean;
begin
    message := '';
    detail := '';
    code := 2;
    refusal := 0;
    select g.jingd, g.dw into goods.jingd, goods.dw from spkfk g where g.spid = stock_verdict.spid;
    if coalesce(shl, 0) <= 0 then
        return;
    elsif use in ('till', 'sale') and is_stopped(spid) then
        refusal := 6;
        code := 1;
        message := goods_label(spid) || '已停售，不能销售';
        detail := '请联系质管部处理';
        return;
    elsif goods.jingd = '联营' then
        return;
    end if;
    if GuidPiCi <> '' then
        select b.pihao, b.sxrq, b.state, b.hw into lot.pihao, lot.sxrq, lot.state, lot.hw from batches_left b
        where (b.spid, b.GuidPiCi) = (stock_verdict.spid, stock_verdict.GuidPiCi);
    elsif pihao <> '' then
        select b.pihao, b.sxrq, b.state into lot.pihao, lot.sxrq, lot.state from batches_left b
        where (b.spid, b.hw, b.pihao) = (stock_verdict.spid, stock_verdict.hw, stock_verdict.pihao)
        order by expiry_day(b.sxrq) desc limit 1;
    end if;

    if use in ('till', 'sale') then
        refusal := 6;
        code := 1;
        detail := case use when 'till' then '请核对手上的批号，删除这一行后重新录入' else '请选择另一个批号' end;
        select h.aside into place from places h where h.hw = coalesce(lot.hw, stock_verdict.hw);
        if use = 'sale' and place = '在发货区' then -- a delivery takes it from there
            lot.state := replace(lot.state, place, '合格');
        elsif place <> '' then
            message := goods_label(spid) || place || '，不能销售';
            detail := '请选择另一个批号，或先移到可以销售的货位';
            return;
        end if;
        if lot.state = '已过期' then
            message := format('%s批号 %s 已过有效期（%s），不能销售', goods_label(spid), lot.pihao, lot.sxrq);
            return;
        elsif lot.state <> '合格' then
            message := format('%s批号 %s 状态为“%s”，不能销售', goods_label(spid), lot.pihao, lot.state);
            return;
        elsif use = 'till' and concat(GuidPiCi, pihao) = '' and till_state(spid) <> '合格' then
            message := goods_label(spid) || till_state(spid);
            return;
        end if;
        code := 2;
        detail := '';
        refusal := 0;
    end if;

    select sum(b.shl) over (), b.pihao, case when b.shl > 0 then b.sxrq end into held, next.pihao, next.sxrq
    from usable_batches(use, spid, hw, coalesce(lot.pihao, stock_verdict.pihao)) b -- it may have been corrected since
    where coalesce(stock_verdict.GuidPiCi, '') = '' or b.GuidPiCi = stock_verdict.GuidPiCi
    order by b.shl > 0 desc, use = 'till' and not b.displays, use = 'till' and b.shl < stock_verdict.shl, -- as it is sold
             nullif(expiry_day(b.sxrq), '') limit 1;
    if use = 'till' and concat(GuidPiCi, pihao) = '' then -- the one that is sold first
        lot := next;
    end if;
    held := coalesce(held, 0) - waiting_anywhere(spid, hw);
    if use = 'till' and held < shl and setting('零售控制', '启用商品自动拆零', '否') = '是' then
        held := held + units_in_packs(spid);
    end if;

    if held < shl and use = 'till' and till_state(spid) <> '合格' then -- what was scanned has been carried away since
        message := goods_label(spid) || till_state(spid);
        detail := '请核对手上的批号，删除这一行后重新录入';
        code := 1;
        refusal := 6;
    elsif held < shl then
        allowed := case use when 'till' then setting('零售控制', '允许零售负库存', '是')
                        else setting('进销管理', '允许负库存出库', '否') end = '是';
        message := format('%s库存不足：%s可用 %s%s，需要 %s%s', goods_label(spid),
                          case when lot.pihao <> '' and concat(GuidPiCi, pihao) <> '' then '批号 ' || lot.pihao
                          || ' ' when hw <> '' then place_label(hw) else '' end,
                          trim_scale(held), goods.dw, trim_scale(shl), goods.dw);
        detail := coalesce(
            (select '这批货还在' || string_agg(place_label(b.hw) || trim_scale(b.shl) || goods.dw, '、' order by b.shl desc)
                    || '，请重新提取单据或选择批号'
             from same_boxes(GuidPiCi) b where b.GuidPiCi <> stock_verdict.GuidPiCi and use <> 'till'),
            (select format('同批号的另一批还有 %s%s，请选择那一批，或分成两行', trim_scale(sum(b.shl)), goods.dw)
             from usable_batches(use, spid, hw, lot.pihao) b
             where use in ('sale', 'stock') and lot.pihao <> '' and b.GuidPiCi <> nullif(stock_verdict.GuidPiCi, '')
               and b.shl > 0
             having count(*) > 0),
            case when allowed then '出库后库存为负数，请尽快补做入库' else '请减少数量、换一个批号，或先入库' end);
        code := case when allowed then 0 else 1 end;
        refusal := 5;
    elsif use = 'till' and concat(GuidPiCi, pihao) = '' and barred_on_shelf(spid) <> '' then
        message := format('%s有不能销售的批号：%s', goods_label(spid), barred_on_shelf(spid));
        detail := '请核对手上的批号';
        code := 0;
    elsif use in ('till', 'sale') and expired(lot.sxrq, 180) then
        message := format('%s批号 %s 有效期至 %s，已是近效期', goods_label(spid), lot.pihao, lot.sxrq);
        code := 0;
    end if;
end $$;
