-- Changes what a customer has paid us in advance (销售预付款) or we a supplier (采购预付款), and keeps the movement.
-- The balance never falls below nothing.
create or replace function move_prepaid(yfklx text, djbh text, dwbh text, amount numeric, jsfsbh text,
                                        username text default '', beizhu text default '',
                                        call_id text default '', zhy text default '',
                                        zph text default '') returns void
language plpgsql as $$
declare
    partner mchk;
    balance numeric;
begin
    if yfklx not in ('销售预付款', '采购预付款') then
        perform refuse(1, '预付款类型只能是采购预付款或销售预付款');
    end if;
    update mchk d set xsyfkye = d.xsyfkye + case yfklx when '销售预付款' then amount else 0 end,
                      cgyfkye = d.cgyfkye + case yfklx when '采购预付款' then amount else 0 end
    where d.dwbh = move_prepaid.dwbh returning * into partner;
    if not found then
        perform refuse(2, '没有这个往来单位，请重新选择单位');
    end if;
    balance := case yfklx when '销售预付款' then partner.xsyfkye else partner.cgyfkye end;
    if balance < 0 then
        perform refuse(5, format('单位“%s”的%s只有 %s 元，不够冲减 %s 元', partner.dwmch, yfklx, as_money(balance - amount),
                                 as_money(-amount)));
    end if;
    insert into DAT_DanWei_yfk as y (djbh, call_id, dwbh, yfklx, jsfsbh, yfkczje, zhy, zph, beizhu, username)
    values (djbh, call_id, dwbh, yfklx, jsfsbh, amount, zhy, zph, beizhu, username)
    on conflict on constraint dat_danwei_yfk_pkey do update set yfkczje = y.yfkczje + excluded.yfkczje;
end $$;
