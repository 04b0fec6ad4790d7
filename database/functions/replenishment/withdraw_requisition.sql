-- Takes a requisition back, here and at the store that was to ship it, unless goods are on their way. What it asked for has
-- to be ordered again.
create or replace function withdraw_requisition(djbh text) returns void
language plpgsql as $$
begin
    perform pg_advisory_xact_lock(hashtext('quote list'));
    perform from rec_ftphhz h where h.djbh = withdraw_requisition.djbh for update;
    if exists (select from rec_ftphhz h where h.djbh = withdraw_requisition.djbh and '是' in (h.yitiqu, h.is_zx))
       or exists (select from SmartPleaseGoodsMaster m where m.djbh = withdraw_requisition.djbh and m.is_zx = '是') then
        perform refuse(3, format('请货单 %s 已经发货，不能删除', djbh));
    end if;
    update SmartQuoteGoodsSumList q set OrderGoodsState = '1未订货', djbh = '' where q.djbh = withdraw_requisition.djbh and q.OrderGoodsState = '2已在途';
    delete from rec_ftphmx l where l.djbh = withdraw_requisition.djbh;
    delete from rec_ftphhz h where h.djbh = withdraw_requisition.djbh;
    delete from SmartPleaseGoodsDetail l where l.djbh = withdraw_requisition.djbh;
    delete from SmartPleaseGoodsMaster m where m.djbh = withdraw_requisition.djbh;
end $$;
