-- What post_bill does once all is locked that the bill will touch.
create or replace function post_waiting_bill(lshh text) returns void
language plpgsql as $$
declare
    bill pos_mast;
    line pos_mxls;
    sale text;
begin
    if exists (select from retmast m where m.lshh = post_waiting_bill.lshh) then
        return;
    end if;
    select * into bill from pos_mast m where m.lshh = post_waiting_bill.lshh;
    if not found then
        perform refuse(2, format('没有流水号为 %s 的已收款小票，请重新收款', post_waiting_bill.lshh));
    end if;
    for sale in select distinct m.lshh from pos_mxls l join pos_mast m on m.xiaoph = l.sale_xiaoph
                where l.lshh = post_waiting_bill.lshh and l.sale_xiaoph <> '' and m.lshh <> post_waiting_bill.lshh
                order by 1 loop
        perform post_waiting_bill(sale);        -- a refund goes back into what the sale took out
    end loop;

    for line in select * from pos_mxls l where l.lshh = post_waiting_bill.lshh order by l.plh loop
        line.chbje := case when line.sale_xiaoph <> '' then take_back(bill, line) else take_out(bill, line) end;
        line.chbdj := coalesce(round(line.chbje / nullif(line.shl, 0), 5), 0);
        line.ml := line.je - line.chbje;
        update pos_mxls l set (chbje, chbdj, ml) = (line.chbje, line.chbdj, line.ml)
        where l.lshh = line.lshh and l.plh = line.plh;
    end loop;
    perform copy_rows('pos_mxls', 'retmxls', 'lshh', bill.lshh,
                      jsonb_build_object('djbh', bill.djbh, 'xiaoph', bill.xiaoph, 'rq', bill.rq));
    perform copy_rows('pos_jels', 'retjels', 'lshh', bill.lshh,
                      jsonb_build_object('xiaoph', bill.xiaoph, 'rq', bill.rq, 'shky', bill.shky));
    update retjels r set ysje = r.sshje + r.moling where r.lshh = bill.lshh;
    perform copy_rows('pos_mast', 'retmast', 'lshh', bill.lshh);

    delete from pos_mxls l where l.lshh = post_waiting_bill.lshh;
    delete from pos_jels j where j.lshh = post_waiting_bill.lshh;
    delete from pos_mast m where m.lshh = post_waiting_bill.lshh;
end $$;
