-- What of a sale may only go back where it came from: onto cards, also lost ones, as money or points, and off what is
-- still owed.
create or replace function owed_back(xiaoph text) returns table (jsfsid text, cardid text, money numeric,
                                                                 points numeric)
language sql stable as $$
    select book_of(case r.lx when '兑现' then 'points' else 'card' end), r.CardID,
           sum(case r.lx when '兑现' then r.jfdxje else -r.CashMoney - r.GiveMoney end), -sum(r.jifen)
    from sale_and_refunds(owed_back.xiaoph) b
    join DAT_CardRecords r on r.djbh = b.djbh and r.lx in ('消费', '兑现')
    join Base_Info_Card c on c.CardID = r.CardID
    group by r.lx, r.CardID having sum(case r.lx when '兑现' then r.jfdxje else -r.CashMoney - r.GiveMoney end) > 0
    union all
    select book_of('credit'), '', q.qianzhje, 0
    from sold_bills m join qianzhz q on q.lshh = m.lshh
    where m.xiaoph = owed_back.xiaoph and m.djlx <> '814' and q.qianzhje > 0;
$$;
