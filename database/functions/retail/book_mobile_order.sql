-- What a bill says was paid by phone is there, and now belongs to it. A second payment goes back.
create or replace function book_mobile_order(bill tmp_pos_mast) returns void
language plpgsql as $$
declare
    given constant numeric := (select coalesce(sum(j.sshje), 0) from pos_jels j join zhbuzl z using (jsfsid)
                               where j.lshh = bill.lshh and z.IsNo_MobilePay = '是');
    mine constant DAT_MobilePayOrder := mobile_order(bill.lshh);
begin
    if given = 0 then
        return;
    elsif mine.state is distinct from '已付' or mine.money <> given then
        perform refuse(6, format('移动支付 %s 元还没有到账，请重新收款', given));
    end if;
    update DAT_MobilePayOrder o set state = '入账' where o.order_sn = mine.order_sn;
end $$;
