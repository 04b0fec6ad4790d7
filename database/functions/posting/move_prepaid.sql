-- Changes what a customer has paid us in advance (销售预付款) or we a supplier (采购预付款). Never below nothing.
create or replace function move_prepaid(yfklx text, dwbh text, amount numeric) returns void
language plpgsql as $$
declare
    partner mchk;
    balance numeric;
begin
    if yfklx = '销售预付款' then
        update mchk d set xsyfkye = d.xsyfkye + amount where d.dwbh = move_prepaid.dwbh returning * into partner;
        balance := partner.xsyfkye;
    elsif yfklx = '采购预付款' then
        update mchk d set cgyfkye = d.cgyfkye + amount where d.dwbh = move_prepaid.dwbh returning * into partner;
        balance := partner.cgyfkye;
    else
        perform refuse(1, '预付款类型只能是采购预付款或销售预付款');
    end if;
    if partner.dwbh is null then
        perform refuse(2, '没有这个往来单位，请重新选择单位');
    end if;
    if balance < 0 then
        perform refuse(5, format('单位“%s”的%s余额只有 %s 元，不够冲减 %s 元', partner.dwmch, yfklx,
                                 trim_scale(balance - amount), trim_scale(-amount)));
    end if;
end $$;
