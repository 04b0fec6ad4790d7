-- Money paid in advance, by a customer to us or by us to a supplier; a negative amount is the way back.
create or replace function SBP_dwyfkls(dwbh text, dwmch text, yfklx text, jsfsbh text, yfkczje numeric, username text,
                                       beizhu text default '', call_id text default '') returns void
language plpgsql as $$
declare
    book zhbuzl;
    number text;
begin
    if coalesce(cast(yfkczje as amount), 0) = 0 then
        perform refuse(1, '预付金额不能为零，请重新填写');
    end if;
    select * into book from zhbuzl z where z.jsfsbh = SBP_dwyfkls.jsfsbh and z.beactive = '是' and z.isno_yfk = '是'
    order by z.jsfsid limit 1;
    if not found then
        perform refuse(6, format('账簿“%s”不能用于预付款，请重新选择账簿', jsfsbh));
    end if;
    perform lock_for_posting('', dwbhs => array[dwbh]);
    perform refuse_unusable('{}', partner => dwbh);
    if call_once(call_id) is not null then
        return;
    end if;
    number := next_number('YFK');
    perform move_prepaid(yfklx, number, dwbh, yfkczje, jsfsbh, username, beizhu, call_id);
    if yfklx = '销售预付款' then
        perform move_money(book.jsfsid, number, yfkczje, 0, dwbh, yfklx, username, beizhu => beizhu);
    else
        perform move_money(book.jsfsid, number, 0, yfkczje, dwbh, yfklx, username, beizhu => beizhu);
    end if;
end $$;
