-- An open bill is handed over as a priced slip. Handed over again, or in place of an older slip, it keeps the slip's
-- number. That never looks like a receipt's.
create or replace function SBP_ls_rq_huajia(
    lshh text, ktid text, djbh text, xiaoph_old text default '', fdbs text default '',
    mkbh text default 'A') returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
    slip tmp_pos_mast_hj;
begin
    select * into bill from tmp_pos_mast m where m.lshh = SBP_ls_rq_huajia.lshh for update;
    if not found then
        perform refuse(2, format('没有流水号为 %s 的划价单，请重新开单', lshh));
    end if;
    select * into slip from tmp_pos_mast_hj s where s.lshh = bill.lshh for update;
    if found then -- a cashier who has taken it meanwhile takes it anew
        perform discard_till_bill(m.lshh) from tmp_pos_mast m where (m.lshh_hj, m.xiaoph_old) = (slip.lshh, '');
        if exists (select from tmp_pos_mast m where (m.lshh_hj, m.xiaoph_old) = (slip.lshh, '')) then
            perform refuse(4, format('划价单 %s 正在收款，现在不能修改', slip.xiaoph));
        end if;
    elsif exists (select from pos_mast_hj s where s.lshh = bill.lshh) then -- handed over before, and paid since
        perform refuse_slip('', bill.lshh);
    elsif coalesce(xiaoph_old, '') <> '' then
        slip := waiting_slip(xiaoph_old);
        if bill.lshh_hj not in ('', slip.lshh) then
            perform refuse(3, format('划价单 %s 已经在另一台电脑上修改，请重新提取', slip.xiaoph));
        end if;
    end if;
    if slip.xiaoph is not null then
        perform remove_slip(slip.xiaoph);
        perform forget_slip(slip.lshh);
    end if;
    bill.xiaoph := coalesce(slip.xiaoph, next_number('HJD', bill.sktid || 'H'));
    update tmp_pos_mast m set xiaoph = bill.xiaoph where m.lshh = bill.lshh;
    perform number_till_lines(lshh);
    perform keep_slip(bill.lshh, bill.xiaoph);
end $$;
