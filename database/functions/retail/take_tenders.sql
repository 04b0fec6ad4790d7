-- Books what a bill was paid with. The card book moved with the card, by just that much; a debt goes to the customer's
-- name.
create or replace function take_tenders(bill tmp_pos_mast) returns void
language plpgsql as $$
declare
    tender pos_jels;
begin
    perform book_mobile_order(bill);
    for tender in select * from pos_jels j where j.lshh = bill.lshh and j.sshje <> 0 order by j.RowID loop
        if tender.jsfsid in (book_of('card'), book_of('points')) and tender.sshje is distinct from (
            select sum(case r.lx when '兑现' then r.jfdxje else -r.CashMoney - r.GiveMoney end) from DAT_CardRecords r
            where (r.djbh, r.lx) = (bill.djbh, case tender.jsfsid when book_of('points') then '兑现' else '消费' end)) then
            perform refuse(6, format('“%s”的 %s 元没有从会员卡上扣除，请重新刷卡收款', tender.jsfsmch, as_money(tender.sshje)));
        end if;
        if tender.jsfsid = book_of('credit') then
            perform owe_bill(bill, tender.sshje);
        elsif tender.jsfsid <> book_of('card') then
            perform move_money(tender.jsfsid, bill.djbh, greatest(tender.sshje, 0), greatest(-tender.sshje, 0),
                               zhy => '零售收款', ywy => bill.shky, bm => bill.bm);
        end if;
    end loop;
end $$;
