-- How much of what is on a card its holder has paid. He spends that first; what comes back from a purchase was a gift
-- as far as gifts had paid for goods.
create or replace function card_cash(CardID text) returns numeric
language plpgsql stable as $$
declare
    move record;
    paid numeric := 0;
    spent_gifts numeric := 0;
begin
    for move in select r.lx = '充值' as is_topup, r.CashMoney, r.CashMoney + r.GiveMoney as money
                from DAT_CardRecords r where r.CardID = card_cash.CardID order by r.RowID loop
        if move.is_topup then
            paid := paid + move.CashMoney;
        elsif move.money < 0 then
            spent_gifts := spent_gifts + greatest(-move.money - paid, 0);
            paid := greatest(paid + move.money, 0);
        else
            paid := paid + greatest(move.money - spent_gifts, 0);
            spent_gifts := greatest(spent_gifts - move.money, 0);
        end if;
    end loop;
    return paid;
end $$;
