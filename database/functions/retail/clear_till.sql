-- A till opens, and no other window has a bill there. Goods that lay on it when its client ended were perhaps paid for
-- and carried away: the operation log tells of them, once, also of those of a till that nobody has opened since. What
-- waits elsewhere, as a slip or for money by phone, is no such bill. After a week they go.
create or replace function clear_till(till text) returns void
language plpgsql as $$
declare
    bill record;
begin
    for bill in select m.lshh, m.djbh, m.rq, m.ontime, m.shky, m.fdbs from tmp_pos_mast m
                where (m.sktid = till or m.rq < day_in(-1)) and m.is_noted <> '是' and m.djlx <> '814' and m.lshh_hj = ''
                  and exists (select from tmp_pos_mxls l where l.lshh = m.lshh and l.shl > 0)
                  and not exists (select from Retail_Mast_huajia s where s.lshh = m.lshh)
                order by m.lshh for update skip locked loop
        continue when is_paid(bill.lshh) or (mobile_order(bill.lshh)).order_sn is not null;
        perform write_log(bill.shky, '中断未收款', (
            select format('%s（%s %s 开单，收款员 %s）程序中断时没有收款: %s 共 %s 元', bill.djbh, bill.rq, bill.ontime, bill.shky,
                          string_agg(g.spmch || ' ' || trim_scale(g.shl), '、' order by g.plh), sum(g.sshje))
            from (select l.spmch, sum(l.shl) as shl, sum(l.sshje) as sshje, min(l.plh) as plh from tmp_pos_mxls l
                  where l.lshh = bill.lshh group by l.spmch) g), bill.fdbs);
        update tmp_pos_mast m set is_noted = '是' where m.lshh = bill.lshh;
    end loop;
    perform discard_till_bill(m.lshh) from tmp_pos_mast m where m.sktid = till and m.rq < day_in(-7);
end $$;
