-- What is said of an offer's numbers, whichever way they come: refused, asked about, or nothing where they are usual.
\o /dev/null
select lshj from spkfk where spbh = '01020011' \gset
\o
create temp table cases (kind integer, price numeric, pieces numeric, money numeric, gifts numeric, rate numeric, says text);
insert into cases values
    (1, 12, 0, 0, 0, 0, ''), (1, 120, 0, 0, 0, 0, '高于零售价'), (1, 1.2, 0, 0, 0, 0, '不到零售价'),
    (3, 0, 2, 0, 1, 0, ''), (3, 0, 1, 0, 10, 0, '送的比买的多'),
    (5, 0, 0, 28, 0, 0, ''), (5, 1, 0, 2.8, 0, 0, '只要买满 2.8 元'),
    (7, 0, 2, 2, 0, 0, ''), (7, 0, 2, 20, 0, 0, '超过一半'), (7, 0, 2, 30, 0, 0, '拒绝：立减金额 30 元太大'),
    (95, 0, 2, 0, 0, 90, ''), (95, 0, 2, 0, 0, 9, '只收零售价的 9%'), (95, 0, 2, 0, 0, 950, '拒绝：促销扣率 950 不在');
create function said(c cases) returns text language plpgsql as $$
declare
    offer cuxfamx;
begin
    insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, cxje, zengpshl, cxkoul)
    select 'T', 1, spid, c.kind, c.price, c.pieces, c.money, c.gifts, c.rate from spkfk where spbh = '01020011'
    returning * into offer;
    delete from cuxfamx where cxfabh = 'T';
    return doubtful_offer(offer);
exception when sqlstate 'RF001' then
    return '拒绝：' || sqlerrm;
end $$;
select :lshj, c.*, said from cases c, lateral (select coalesce(said(c), '') as said) s
where case says when '' then said <> '' else position(says in said) = 0 end;

create temp table bills (reached numeric, off numeric, rate numeric, says text);
insert into bills values
    (100, 10, 0, ''), (100, null, 95, ''), (100, 60, 0, '超过一半'), (100, 0, 9.5, '超过一半'),
    (100, 200, 0, '拒绝：满 100 元优惠 200 元等于白送'), (100, 60, 50, '拒绝：满 100 元优惠 110 元等于白送'),
    (100, 0, 950, '拒绝：整单折扣率 950 不在'), (100, 0, 100, '拒绝：请填写'),
    (0, 0, 95, '每张小票都只收 95%'), (0, 5, 0, '拒绝：满 0 元优惠 5 元等于白送');
create function said(b bills) returns text language plpgsql as $$
declare
    reward Retail_Promotion_MeetMoney;
begin
    insert into Retail_Promotion_MeetMoney (PromotionName, MeetMoney, SubtractMoney, DiscountRate)
    values ('T', b.reached, b.off, b.rate) returning * into reward;
    return doubtful_reward(reward);
exception when sqlstate 'RF001' then
    return '拒绝：' || sqlerrm;
end $$;
select b.*, said from bills b, lateral (select coalesce(said(b), '') as said) s
where case says when '' then said <> '' else position(says in said) = 0 end;
