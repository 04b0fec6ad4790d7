-- A document paid at once: settles its lines as far as the money goes and books the money.
create or replace function pay_document(rule S_BillPosting, head jsonb, paid numeric) returns void
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    total constant numeric := (select sum(o.hsje) from mxysyf o where o.djbh = head ->> 'djbh');
    amount constant numeric := abs(paid) * sign(total);
    open numeric := amount;
    part numeric;
    owed mxysyf;
    settled jsonb := jsonb_build_array();
begin
    if abs(paid) > abs(total) then
        perform refuse(1, format('实结金额 %s 元大于单据金额 %s 元，请重新填写', as_money(abs(paid)), as_money(abs(total))));
    end if;
    for owed in select * from mxysyf o where o.djbh = head ->> 'djbh' order by o.hsje * sign(total), o.dj_sn loop
        part := case when owed.hsje * sign(total) < 0 then owed.hsje when total > 0 then least(open, owed.hsje)
                     else greatest(open, owed.hsje) end;
        settled := settled || jsonb_build_object('djbh', number, 'dj_sn', owed.dj_sn, 'jiesje', part);
        open := open - part;
    end loop;
    perform settle_owed(number, settled);
    perform move_payment(rule.owed, payment_book(coalesce(nullif(head ->> 'jsfsid', ''), head ->> 'jsfsbh')), number,
                         head ->> 'dwbh', amount, head ->> 'zhy');
end $$;
