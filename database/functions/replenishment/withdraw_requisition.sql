-- Takes a requisition back, here and at the store that was to ship it. What it asked for has to be ordered again, but
-- for goods that are on their way.
create or replace function withdraw_requisition(djbh text) returns void
language plpgsql as $$
declare
    number constant text := djbh;
    isdelivered boolean;
begin
    perform pg_advisory_xact_lock(hashtext('quote list'));
    perform lock_document(number);
    perform refuse_open(number);
    perform from rec_ftphhz h where h.djbh = number for update;
    isdelivered := exists (select from rec_ftphhz h where h.djbh = number and '是' in (h.yitiqu, h.is_zx))
                   or exists (select from SmartPleaseGoodsMaster m where m.djbh = number and m.is_zx = '是');
    if isdelivered and not partly_taken(number) then
        perform refuse(3, format('请货单 %s 已经发货，不能删除', number));
    end if;
    perform shift_quoted(l.spid, l.quantity, '2已在途', '1未订货', number) from open_lines(number) l;
    delete from rec_ftphmx l where l.djbh = number;
    delete from rec_ftphhz h where h.djbh = number;
    if isdelivered then
        perform give_up_rest(number);
    else
        delete from SmartPleaseGoodsDetail l where l.djbh = number;
        delete from SmartPleaseGoodsMaster m where m.djbh = number;
    end if;
    perform tell_shop(number);
end $$;
