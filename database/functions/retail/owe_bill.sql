-- A bill on credit, with its lines. A refund on credit lowers what is still owed for the sale.
create or replace function owe_bill(bill tmp_pos_mast, owed numeric) returns void
language plpgsql as $$
begin
    update qianzhz q set qianzhje = q.qianzhje + owed
    where owed < 0 and q.qianzhje >= -owed
      and q.lshh = (select m.lshh from pos_mxls l join retmast m on m.xiaoph = l.sale_xiaoph
                    where l.lshh = bill.lshh and l.sale_xiaoph <> '' limit 1);
    if found then
        return;
    end if;
    insert into qianzhz (lshh, qianzhrxm, qianzhje, rq, ontime)
    values (bill.lshh, debtor(bill), owed, bill.rq, to_char(clock_timestamp(), 'hh24:mi:ss'));
    perform copy_rows('tmp_pos_mxls', 'qianzhmx', 'lshh', bill.lshh);
end $$;
