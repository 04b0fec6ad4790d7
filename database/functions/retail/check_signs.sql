-- Refuses a way to pay that goes against the bill: on a sale nothing is paid out, on a refund nothing is taken in. So only cash
-- gives change, out of what the customer has given.
create or replace function check_signs(bill tmp_pos_mast) returns void
language plpgsql stable as $$
declare
    wrong tmp_pos_jels;
begin
    select * into wrong from tmp_pos_jels j
    where j.lshh = bill.lshh and (sign(j.sshje) not in (0, sign(bill.sshje)) or sign(j.jifen) not in (0, sign(j.sshje)))
    order by j.RowID limit 1;
    if found then
        perform refuse(1, format(case when bill.sshje < 0 then '退款时“%s”的金额要填负数，不能是 %s 元，请重新填写'
                                      else '收款时“%s”的金额不能是 %s 元，请重新填写' end, wrong.jsfsmch, trim_scale(wrong.sshje)));
    end if;
end $$;
