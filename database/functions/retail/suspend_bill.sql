-- Puts the goods of an open bill aside, with what its head says of the customer, until SBP_ls_GuaZhang brings them
-- back. Again, after a lost answer: nothing is left to put aside.
create or replace function suspend_bill(lshh text, remark text default '') returns void
language plpgsql as $$
declare
    number text := next_number('GZH');
begin
    perform from tmp_pos_mast m where m.lshh = suspend_bill.lshh for update;
    if not exists (select from tmp_pos_mxls l where l.lshh = suspend_bill.lshh) then
        return;
    elsif (mobile_order(lshh)).order_sn is not null then -- it pays for this bill, not for the next customer's
        perform refuse(4, '这张小票有一笔移动支付还没有结清，暂时不能挂账');
    end if;
    perform copy_rows('tmp_pos_mast', 'gz_pos_mast', 'lshh', lshh, jsonb_build_object(
        'gzdjbh', number, 'gzlshh', lshh, 'rq', day_in(0), 'remark', remark));
    perform copy_rows('tmp_pos_mxls', 'gz_pos_mxls', 'lshh', lshh,
                      jsonb_build_object('gzdjbh', number, 'gzlshh', lshh));
    delete from tmp_pos_mxls l where l.lshh = suspend_bill.lshh;
end $$;
