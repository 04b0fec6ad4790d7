-- What the numbers of an offer can't mean is refused, whichever way they come. What they hardly mean is the answer: who
-- makes the offer is asked about it.
create or replace function doubtful_offer(offer cuxfamx) returns text
language plpgsql stable as $$
declare
    goods spkfk;
    whole numeric;  -- what so many cost without it
begin
    select * into goods from spkfk g where g.spid = offer.spid;
    whole := offer.cxshl * coalesce(nullif(offer.cxjg, 0), goods.lshj);
    if offer.youxj = 95 and offer.cxkoul not between 1 and 100 then
        perform refuse(1, format('促销扣率 %s 不在 1 到 100 之间：100 不打折，88 是八八折，请重新填写',
                                 trim_scale(offer.cxkoul)));
    elsif offer.youxj = 7 and offer.cxje >= whole then
        perform refuse(1, format('立减金额 %s 元太大：%s盒%s一共才 %s 元，立减金额必须比它小，请重新填写',
                                 trim_scale(offer.cxje), trim_scale(offer.cxshl), goods.spmch, trim_scale(whole)));
    end if;
    return goods.spmch || case
        when offer.youxj <= 5 and offer.cxjg > goods.lshj
            then format('的促销价 %s 元高于零售价 %s 元', trim_scale(offer.cxjg), trim_scale(goods.lshj))
        when offer.youxj <= 4 and offer.cxjg > 0 and offer.cxjg < goods.lshj / 2
            then format('的促销价 %s 元不到零售价 %s 元的一半', trim_scale(offer.cxjg), trim_scale(goods.lshj))
        when offer.youxj = 3 and offer.zengpshl > offer.cxshl
            then format('买 %s 送 %s，送的比买的多', trim_scale(offer.cxshl), trim_scale(offer.zengpshl))
        when offer.youxj = 5 and goods.lshj - offer.cxjg >= offer.cxje
            then format('作为礼品便宜 %s 元，顾客却只要买满 %s 元', trim_scale(goods.lshj - offer.cxjg),
                        trim_scale(offer.cxje))
        when offer.youxj = 7 and offer.cxje > whole / 2
            then format('%s盒一共 %s 元，立减 %s 元超过一半', trim_scale(offer.cxshl), trim_scale(whole),
                        trim_scale(offer.cxje))
        when offer.youxj = 95 and offer.cxkoul < 50
            then format('只收零售价的 %s%%', trim_scale(offer.cxkoul))
    end;
end $$;

create or replace function keep_offer() returns trigger
language plpgsql as $$
begin
    perform doubtful_offer(new);
    return new;
end $$;

create or replace trigger keep_offer before insert or update of cxjg, cxshl, cxje, cxkoul on cuxfamx
for each row execute function keep_offer();
