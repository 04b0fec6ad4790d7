-- Refuses a way to pay that goes against the bill: on a sale nothing is paid out, on a refund nothing is taken in. So
-- only cash gives change, out of what the customer has given.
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
                                      else '收款时“%s”的金额不能是 %s 元，请重新填写' end, wrong.jsfsmch, as_money(wrong.sshje)));
    end if;
    select * into wrong from tmp_pos_jels j
    where j.lshh = bill.lshh and j.zhaol <> 0 and (j.jsfsid <> book_of('cash') or j.shkje - j.zhaol <> j.sshje)
    order by j.RowID limit 1;
    if found then
        perform refuse(1, format('“%s”收了 %s 元，不能找零 %s 元，只有现金可以找零，请重新结账', wrong.jsfsmch,
                                 as_money(wrong.shkje), as_money(wrong.zhaol)));
    end if;
end $$;
