-- The only writer of stock: one entry of the goods ledger with everything that follows from it, quantity and value
-- of the location and of the goods, the batch, the books 库存商品 and 商品销售成本. The signs are those of the ledger:
-- rk... came in, chk... was sold, lost or used up, what goes back is negative.
-- An amount left out is worked out at cost. about says the rest by name: dwbh, bm, ywy, username, zhy, and for a batch
-- left out or not known yet pihao, sxrq, baozhiqi, spbsm.
-- received and cost are the amounts that the entry shows in rkje and chkje.
create or replace function move_stock(djbh text, dj_sn integer, spid text, hw text,
                                      rkshl numeric default 0, rkje numeric default null,
                                      chkshl numeric default 0, chkje numeric default null, xshe numeric default 0,
                                      GuidPiCi text default '', about jsonb default '{}',
                                      out received numeric, out cost numeric, out batch text)
language plpgsql as $$
declare
    goods record;
    whole spkfjc;
    place hwsp;
    lot Store_pihao_pici;
    change numeric;
    had numeric;
    rest numeric;
    price numeric;
    value numeric;
begin
    select g.jingd, g.jj, g.chbjs into goods from spkfk g where g.spid = move_stock.spid;
    if not found then
        perform refuse(2, format('没有内码为“%s”的商品，请重新选择商品', move_stock.spid));
    end if;
    if coalesce(hw, '') = '' then
        perform refuse(1, goods_label(spid) || '没有货位，请先选择货位');
    end if;
    rkshl := coalesce(cast(rkshl as quantity), 0);        -- refuses what the ledger would round
    chkshl := coalesce(cast(chkshl as quantity), 0);
    rkje := round(rkje, 2);
    chkje := round(chkje, 2);
    xshe := round(coalesce(xshe, 0), 2);

    select * into whole from spkfjc f where f.spid = move_stock.spid for update;
    select * into place from hwsp p where p.hw = move_stock.hw and p.spid = move_stock.spid;
    if not found then       -- the first goods of this kind: it stays as long as they are there
        perform from huoweizl h where h.hw = move_stock.hw for share;
        perform refuse_unusable('{}', array[hw]);
        insert into hwsp (hw, spid) values (move_stock.hw, move_stock.spid) returning * into place;
    end if;

    if goods.jingd = '联营' then        -- consignment: bought at the moment it is sold, never in stock
        if rkshl <> 0 then
            perform refuse(6, goods_label(spid) || '是联营商品，不记库存，只能销售和销售退货');
        end if;
        rkshl := chkshl;
        chkje := coalesce(chkje, round(goods.jj * chkshl, 2));
        rkje := chkje;
        batch := '';
    end if;
    change := rkshl - chkshl;
    price := unit_cost(spid, hw);

    if batch is null then
        batch := batch_at(GuidPiCi, spid, hw);
        if batch is null and change <> 0 then
            batch := new_batch(GuidPiCi, spid, hw, coalesce(round(abs(rkje / nullif(rkshl, 0)), 5), price), about);
        end if;
        update Store_pihao_pici b set shl = b.shl + change where b.GuidPiCi = batch returning * into lot;
    end if;

    value := unit_cost(spid, hw, batch);
    -- What empties the location takes its whole value along.
    received := coalesce(rkje, case when rkshl < 0 and change = -place.hwshl then -place.hwje end,
                         round(value * rkshl, 2));
    had := greatest(lot.shl - change, 0);
    rest := round(had * lot.gebjj, 2) + received;
    cost := coalesce(chkje, case when chkshl > 0 and change = -place.hwshl then place.hwje
                                 -- what the rest of the batch can't bear: those beside it keep their own cost
                                 when rkshl < 0 and costed_singly(goods.chbjs)
                                      and (lot.shl = 0 or lot.shl > 0 and rest < 0) then rest end,
                     round(value * chkshl, 2));

    -- Who names both amounts takes an entry back: what was missing before it costs again what it did.
    if rkje is not null and chkje is not null and change < 0 and place.hwshl + change < 0
       and place.hwje + rkje - chkje < 0 then
        price := round((place.hwje + rkje - chkje) / (place.hwshl + change), 5);
    end if;
    select v.value, v.price into value, price
    from stock_value(place.hwshl, change, received - cost, place.hwje, price) v;
    -- What came or went at another price changes that of the others in the batch, or else, when they can't bear it, at
    -- the location.
    if costed_singly(goods.chbjs) and change <> 0 and received - cost <> round(lot.gebjj * change, 2) then
        if had + change > 0 and had * lot.gebjj + received - cost >= 0 then
            update Store_pihao_pici b
            set gebjj = greatest(round((had * lot.gebjj + received - cost) / (had + change), 5), 0)
            where b.GuidPiCi = batch;
        else
            update Store_pihao_pici b
            set gebjj = greatest(round(b.gebjj + (received - cost - lot.gebjj * change) / o.shl, 5), 0)
            from (select sum(s.shl) as shl from Store_pihao_pici s
                  where (s.hw, s.spid) = (move_stock.hw, move_stock.spid) and s.shl > 0) o
            where (b.hw, b.spid) = (move_stock.hw, move_stock.spid) and b.shl > 0;
        end if;
    end if;
    cost := place.hwje + received - value;        -- with it what earlier issues got wrong
    -- What was sold without being there has cost what the location says by now; its batches say the same.
    if costed_singly(goods.chbjs) and least(place.hwshl, place.hwshl + change) <= 0 then
        update Store_pihao_pici b set gebjj = greatest(round((o.je - value) / o.missing, 5), 0)
        from (select sum(greatest(s.shl, 0) * s.gebjj) as je, sum(-s.shl) filter (where s.shl < 0) as missing
              from Store_pihao_pici s where (s.hw, s.spid) = (move_stock.hw, move_stock.spid)) o
        where (b.hw, b.spid) = (move_stock.hw, move_stock.spid) and b.shl < 0;
    end if;

    update hwsp p set hwshl = place.hwshl + change, hwje = value, chbdj = price
    where p.hw = move_stock.hw and p.spid = move_stock.spid;
    whole.kcshl := whole.kcshl + change;
    whole.kcje := whole.kcje + value - place.hwje;
    if whole.kcshl > 0 and whole.kcje >= 0 then
        whole.chbdj := round(whole.kcje / whole.kcshl, 5);
    end if;
    update spkfjc f set kcshl = whole.kcshl, kcje = whole.kcje, chbdj = whole.chbdj where f.spid = move_stock.spid;

    insert into splsk (plh, djbh, dj_sn, djbs, spid, hw, GuidPiCi, pihao, dwbh, bm, ywy, ywyid, username, zhy, rq,
                       ontime, rkshl, rkdj, rkje, chkshl, chkje, chbdj, xshe, xshje, ml,
                       hwjcsh, hwjcer, jcshl, jcje, jzhh, yjzh, yishj, pdbz)
    values (ledger_number(own_branch()), djbh, dj_sn, left(djbh, 3), spid, hw, coalesce(batch, ''),
            coalesce(lot.pihao, about ->> 'pihao', ''), coalesce(about ->> 'dwbh', ''), coalesce(about ->> 'bm', ''),
            coalesce(about ->> 'ywy', ''), who_is(about ->> 'ywy', about ->> 'ywyid'),
            coalesce(about ->> 'username', ''), coalesce(about ->> 'zhy', ''),
            booking_day((select s.rq from splsk s where s.spid = move_stock.spid order by s.plh desc limit 1)),
            to_char(clock_timestamp(), 'hh24:mi:ss'),
            rkshl, coalesce(round(received / nullif(rkshl, 0), 5), 0), received, chkshl, cost, price, xshe, xshe,
            xshe - cost, place.hwshl + change, value, whole.kcshl, whole.kcje, last_closing(), '否', '否', '否');

    perform move_money('stock', djbh, received, cost, zhy => about ->> 'zhy');
    perform move_money('cost', djbh, cost, zhy => about ->> 'zhy');
end $$;
