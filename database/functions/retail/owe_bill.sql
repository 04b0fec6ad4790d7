-- A bill on credit, with its lines, is owed by whom the cashier has named. A refund on credit lowers what is still owed
-- for the sale.
create or replace function owe_bill(bill tmp_pos_mast, owed numeric) returns void
language plpgsql as $$
begin
    if owed < 0 then
        update qianzhz q set qianzhje = q.qianzhje + owed
        where q.qianzhje >= -owed
          and q.lshh = (select m.lshh from pos_mxls l join retmast m on m.xiaoph = l.sale_xiaoph
                        where l.lshh = bill.lshh and l.sale_xiaoph <> '' limit 1);
        if not found then
            perform refuse(3, '这笔欠账刚才已经清账，请重新选择退款方式');
        end if;
        return;
    end if;
    insert into qianzhz (lshh, qianzhrxm, qianzhje, rq, ontime)
    select j.lshh, trim(j.qianzhrxm), owed, bill.rq, to_char(clock_timestamp(), 'hh24:mi:ss')
    from tmp_pos_jels j where (j.lshh, j.jsfsid) = (bill.lshh, book_of('credit'));
    perform copy_rows('tmp_pos_mxls', 'qianzhmx', 'lshh', bill.lshh);
end $$;
