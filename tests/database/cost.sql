-- What goods cost: the moving average, single batches, consignment, and stock that went below nothing.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null

select expect(name, row(v.value, v.price)::text, wanted)
from (values ('first receipt',              0,   10,  100.00,    0.00, 0.00000, '(100.00,10.00000)'),
             ('dearer receipt',            10,   10,  120.00,  100.00, 10,      '(220.00,11.00000)'),
             ('issue',                     20,   -5,  -55.00,  220.00, 11,      '(165.00,11.00000)'),
             ('emptied: no cent stays',     3,   -3,   -9.99,   10.00, 3.33333, '(0,3.33333)'),
             ('below nothing',              2,   -5,  -50.00,   20.00, 10,      '(-30.00,10)'),
             ('receipt into a shortage',   -3,    5,   60.00,  -30.00, 10,      '(24.00,12.00000)'),
             ('receipt that fills none',   -9,    5,   60.00,  -90.00, 10,      '(-48.00,12.00000)'),
             ('credit above the value',    10,   -1,  -30.00,   20.00, 2,       '(0,0)'),
             ('price change of gone goods', 0,    0,   25.00,    0.00, 7,       '(0,7)'),
             ('free goods',                 0,   10,    0.00,    0.00, 5,       '(0.00,0.00000)')) c(name, had, change, amount, worth, cost, wanted)
cross join stock_value(had, change, amount, worth, cost) v;

select dwbh as partner from mchk where dwbh <> 'DWI00010000' limit 1 \gset
update mchk set xsxde = 0;
update gsetup set shurz = '是' where shezmc = '允许负库存出库';
create function line(goods text, quantity numeric, price numeric, more jsonb default '{}') returns jsonb
language sql as $$
    select jsonb_build_array(jsonb_build_object('spid', goods, 'shl', quantity, 'hshj', price, 'hw', 'HWI00000001')
                             || more) $$;
create function fresh(jingd_ text, method text) returns text
language sql as $$
    insert into spkfk (spid, spbh, spmch, jingd, chbjs, shlv, hshjj, jj)
    select 'NEW' || n, 'N' || n, '新品' || n, jingd_, method, 0, 6, 6 from (select count(*) as n from spkfk) c
    returning spid;
$$;

-- Sold before it came: the receipt says what the sale really cost.
select fresh('经销', '加权移动') as early \gset
select save('220', jsonb_build_object('dwbh', :'partner'), line(:'early', 4, 11.3));
select expect('at the purchase price', (select chbje from ywmxk where spid = :'early'), 24.00);
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(:'early', 10, 9.04));
select after('sold before it came');
select expect('left', (select kcshl || ' ' || kcje from spkfjc where spid = :'early'), '6.00 48.00');
select expect('cost of all sales', (select sum(chkje) from splsk where spid = :'early'), 32.00);

-- Single batches keep their own price.
select fresh('经销', '个别计价') as single \gset
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'single', 10, 11.3, '{"pihao": "CHEAP", "sxrq": "2040-01"}')
            || line(:'single', 10, 22.6, '{"pihao": "DEAR", "sxrq": "2039-01"}'));
select save('220', jsonb_build_object('dwbh', :'partner'),
            line(:'single', 2, 50, '{"pihao": "CHEAP"}') || line(:'single', 2, 50));
select after('single batches');
select expect('each at its own cost',
              (select string_agg(pihao || chbje, ' ' order by dj_sn) from ywmxk where spid = :'single' and djbh like 'XSA%'), 'CHEAP20.00 DEAR40.00');

-- A supplier's price agreed after 6 of 10 went to another place and 1 was sold: what is still here has another value, wherever it lies.
create function correct(receipt text, pieces numeric, before numeric, price numeric) returns text
language sql as $$
    select save('117', jsonb_build_object('dwbh', c.dwbh), jsonb_build_array(jsonb_build_object(
        'spid', y.spid, 'shl', pieces, 'yhshj', before, 'nhshj', price, 'hsje', pieces * (price - before), 'je',
        round(pieces * (price - before) / 1.13, 2), 'hw', y.hw, 'guidpici', y.GuidPiCi, 'xgdjbh', y.djbh, 'xgrowguid',
        y.RowGuid)))
    from ywmxk y join cwk c using (djbh) where y.djbh = receipt;
$$;
create function worth(goods text) returns text
language sql as $$
    select string_agg(concat(h.hwje, case when b.je <> h.hwje then ' not ' || b.je end), ' ' order by hw) || ', cost '
           || (select sum(chkje) from splsk where spid = goods)
    from hwsp h join (select hw, spid, round(sum(shl * gebjj), 2) as je from Store_pihao_pici group by hw, spid) b
        using (hw, spid)
    where spid = goods;
$$;
select method, fresh('经销', method) as goods into temp corrected from unnest(array['个别计价', '加权移动']) method;
alter table corrected add receipt text, add correction text;
update corrected
set receipt = save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 10, 11.3));
select save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000002"}', line(goods, 6, 0)),
       save('220', jsonb_build_object('dwbh', :'partner'), line(goods, 1, 50)) from corrected;
update corrected set correction = correct(receipt, 10, 11.3, 9.04);
select after('cheaper afterwards'), expect('cheaper ' || method, worth(goods), '24.00 48.00, cost 8.00') from corrected;
select red_reverse(correction) from corrected;
select after('the old price again'), expect('the old price ' || method, worth(goods), '30.00 60.00, cost 10.00')
from corrected;
select correct(receipt, 5, 11.3, 13.56) from corrected;
select after('half of them dearer'), expect('half of them dearer ' || method, worth(goods), '33.00 66.00, cost 11.00')
from corrected;
select save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000002"}', line(goods, 3, 0)),
       correct(receipt, 5, 11.3, 13.56),
       save('314', '{"dchw": "HWI00000002", "drhw": "HWI00000001"}', line(goods, 3, 0, '{"hw": "HWI00000002"}'))
           from corrected;
select after('all dearer'),
       expect('all dearer while some were away ' || method, worth(goods), '36.00 72.00, cost 12.00') from corrected;
select save('123', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 2, 11.3)) from corrected
where method = '个别计价';
select after('two went back for less'), expect('two went back for less', worth(goods), '16.00 72.00, cost 12.00')
from corrected where method = '个别计价';
update corrected set goods = fresh('经销', method);
update corrected
set receipt = save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 2, 11.3));
select save('220', jsonb_build_object('dwbh', :'partner'), line(goods, 2, 50)), correct(receipt, 2, 11.3, 13.56)
from corrected;
select after('dearer when all were sold'),
       expect('dearer when all were sold ' || method, worth(goods), '0.00, cost 24.00') from corrected;
-- Half of a delivery gets cheaper; then both halves go back, each for its price. What lies elsewhere keeps its own.
update corrected set goods = fresh('经销', method);
update corrected
set correction = save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 10, 22.6, '{"pihao": "B"}')),
    receipt = save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 10, 11.3, '{"pihao": "A"}'));
select save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000002"}', line(goods, 10, 0, '{"pihao": "B"}')),
       correct(receipt, 5, 11.3, 4.52) from corrected;
select save('123', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(goods, 5, price, jsonb_build_object('guidpici', GuidPiCi, 'xgdjbh', djbh, 'recnum', 1, 'xgrowguid', RowGuid)))
from corrected join ywmxk on djbh = receipt, unnest(array[4.52, 11.3]) price;
select after('each half for its price'), expect('each half for its price ' || method, worth(goods), '0.00 200.00, cost 0.00')
from corrected;
select fresh('经销', '个别计价') as rest \gset
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'rest', 2, 11.3, '{"pihao": "A"}') || line(:'rest', 2, 22.6, '{"pihao": "B"}'));
select save('123', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'rest', 2, 9.04, '{"pihao": "A"}'));
select after('a whole batch went back for less'),
       expect('a whole batch went back for less', worth(:'rest'), '40.00, cost 4.00');
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'rest', 3, 11.3, '{"pihao": "C"}'));
select save('123', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'rest', 2, 18.08, '{"pihao": "C"}'));
select after('two went back for more than three had cost'),
       expect('two went back for more than three had cost', worth(:'rest'), '40.00, cost 2.00');

-- Two that weren't there were sold: the next delivery tells what they have cost.
select fresh('经销', '个别计价') as oversold \gset
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'oversold', 3, 11.3, '{"pihao": "A"}'));
select save('220', jsonb_build_object('dwbh', :'partner'), line(:'oversold', 5, 50));
select after('two more than there were'), expect('two more than there were', worth(:'oversold'), '-20.00, cost 50.00');
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            line(:'oversold', 20, 22.6, '{"pihao": "B"}'));
select after('delivered after that'), expect('delivered after that', worth(:'oversold'), '360.00, cost 70.00');

-- So have the units of opened packs, whether or not whole ones are left beside them.
select n as packs, fresh('经销', method) as goods, fresh('经销', method) as units, '' as correction into temp opened
from (values (3, '个别计价'), (3, '加权移动'), (10, '加权移动')) c(n, method);
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) select goods, units, 5 from opened;
update opened
set correction = save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), line(goods, 10, 11.3));
select split_pack(goods, packs),
       save('220', jsonb_build_object('dwbh', :'partner'), line(units, 5, 3, '{"hw": "HWI00001000"}')) from opened;
update opened set correction = correct(correction, 10, 11.3, 9.04);
select after('opened and cheaper'), expect('opened and cheaper', worth(units) || '; ' || worth(goods),
       case packs when 3 then '16.00, cost 10.00; 56.00, cost -2.00' else '72.00, cost 10.00; 0.00, cost -2.00' end)
           from opened;
select red_reverse(correction) from opened;
select after('opened, the old price again'), expect('opened, the old price again', worth(units) || '; ' || worth(goods),
       case packs when 3 then '20.00, cost 10.00; 70.00, cost 0.00' else '90.00, cost 10.00; 0.00, cost 0.00' end)
           from opened;

-- What goes back takes only its own price along, wherever it has been: the others cost what they did before it came.
create function walk(goods text, steps text) returns text
language plpgsql as $$
declare
    head constant jsonb := jsonb_build_object('dwbh', (select min(dwbh) from mchk where dwbh <> 'DWI00010000'));
    number text;
    step record;
begin
    for step in select w, w[1] as does, w[2]::numeric as pieces, 'HWI0000000' || w[3] as place,
                       'HWI0000000' || w[4] as target,
                       line(goods, w[2]::numeric, case when w[4] <> '' then w[4]::numeric * 1.13 else 50 end,
                            jsonb_build_object('hw', 'HWI0000000' || w[3], 'pihao', w[5], 'sxrq', '20' || ascii(w[5]) || '-01')) as lines
                from regexp_split_to_table(steps, ', ') s cross join string_to_array(s, ' ') w loop
        case step.does
        when 'buy' then number := save('120', head || jsonb_build_object('hw', step.place), step.lines);
        when 'return' then number := save('123', head || jsonb_build_object('hw', step.place), step.lines);
        when 'sell' then perform save('220', head, step.lines);
        when 'refund' then number := save('223', head, step.lines);
        when 'carry' then
            perform save('314', jsonb_build_object('dchw', step.place, 'drhw', step.target), step.lines);
        when 'open' then perform split_pack(goods, step.pieces);
        when 'correct' then
            perform correct(number, step.pieces, step.w[3]::numeric * 1.13, step.w[4]::numeric * 1.13);
        when 'reverse' then perform red_reverse(number);
        end case;
    end loop;
    return (select string_agg(hwje || ' at ' || right(hw, 1), ', ' order by hw) from hwsp where spid = goods and hwshl <> 0)
           || ', sold for ' || (select sum(chkje) from splsk where spid = goods);
end $$;
select concat_ws(' ', method, steps) as what, walk(fresh('经销', method), steps) as got, wanted into temp walks
from unnest(array['加权移动', '个别计价']) method, (values
    ('buy 30 1 17 A, buy 30 1 5 B, carry 30 1 2 B, return 10 2 5 B, return 20 2 5 B', '510.00 at 1, sold for 0.00'),
    ('buy 30 1 17 A, buy 30 1 5 B, carry 30 1 2 B, return 30 2 5 B, reverse', '510.00 at 1, 150.00 at 2, sold for 0.00'),
    ('buy 30 1 17 A, buy 30 1 5 B, carry 30 1 2 B, return 31 2 5 B', '510.00 at 1, -5.00 at 2, sold for 0.00'),
    ('buy 20 1 9 A, buy 9 2 8 A, buy 99 2 99 B, carry 99 2 1 B, reverse', '180.00 at 1, 72.00 at 2, sold for 0.00'),
    ('buy 20 1 9 A, buy 99 1 99 B, carry 19 1 2 A, reverse', '9.00 at 1, 171.00 at 2, sold for 0.00'),
    ('buy 20 1 9 A, buy 9 2 8 A, buy 99 1 1 B, carry 99 1 2 B, carry 99 2 3 B, return 99 3 1 B',
     '180.00 at 1, 72.00 at 2, sold for 0.00'),
    ('buy 5 2 11 A, buy 7 1 8 B, carry 5 2 1 A, carry 3 1 3 A, reverse', '22.00 at 1, 33.00 at 3, sold for 0.00'),
    ('buy 20 1 9 A, buy 10 2 8 B, return 10 2 7 B', '180.00 at 1, sold for 10.00'),
    ('buy 30 1 17 A, sell 5 1 50 A, buy 99 2 1 B, refund 5 2 50 A, carry 5 2 3 A, carry 99 2 1 B, reverse',
     '524.00 at 1, sold for 85.00'),
    ('buy 50 1 7.407 A, buy 8 2 5.425 B, carry 3 2 1 B, reverse', '370.35 at 1, sold for 0.00'),
    ('buy 9 1 10 A, buy 1 1 100 B, carry 1 1 2 B, correct 1 100 10', '90.00 at 1, 10.00 at 2, sold for 0.00')) c(steps, wanted);
insert into walks       -- what was sold meanwhile keeps the cost that it had
select 'sold meanwhile', walk(fresh('经销', '加权移动'),
                              'buy 20 1 9 A, buy 50 2 7 A, buy 99 1 1 B, carry 99 1 2 B, sell 20 1 50 A, return 99 2 1 B'),
       '483.11 at 2, sold for 46.89';
select after('goods that went back');
select expect(what, got, wanted) from walks;
select method, fresh('经销', method) as goods, fresh('经销', method) as units into temp loose
from unnest(array['加权移动', '个别计价']) method;
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) select goods, units, 5 from loose;
select walk(goods, 'buy 20 1 9 A, buy 99 1 99 B, open 20, reverse') from loose;
select after('the others were opened'),
       expect('the others were opened ' || method, (select hwje from hwsp where spid = units), 180.00) from loose;

-- Whatever is taken back at once leaves all as it was: goods, their cost at each place and in each batch, what was sold, and debts.
create function standing(goods text) returns text
language sql as $$
    select concat_ws('; ', (select string_agg(concat_ws(' ', hw, hwshl, hwje), ', ' order by hw) from hwsp
                            where spid = goods and hwshl <> 0),
                     (select string_agg(concat_ws(' ', pihao, shl, gebjj), ', ' order by pihao) from Store_pihao_pici
                      where spid = goods and shl <> 0),
                     (select sum(chkje) from splsk where spid = goods), (select sum(yfye) || ' ' || sum(yshye) from mchk));
$$;
create function there_and_back(method text, steps text, type text, pieces numeric, price numeric) returns void
language plpgsql as $$
declare
    goods constant text := fresh('经销', method);
    before text;
begin
    perform walk(goods, steps);
    before := standing(goods);
    perform red_reverse(save(type, jsonb_build_object('dwbh', (select min(dwbh) from mchk where dwbh <> 'DWI00010000'),
                                                      'hw', 'HWI00000001'),
                             line(goods, pieces, price, '{"pihao": "A"}')));
    perform expect(concat_ws(' ', method, steps, type, pieces, price), standing(goods), before);
end $$;
select there_and_back(method, steps, type, pieces, price)
from unnest(array['加权移动', '个别计价']) method,
     unnest(array['buy 20 1 10 A', 'buy 20 1 10 A, buy 10 1 20 B', 'buy 20 1 10 A, buy 10 2 20 B',
                  'buy 20 1 10 A, sell 25 1 50 A']) steps,
     unnest(array['120', '123', '220', '223', '420', '422']) type,
     (values (20, 0.5), (19, 33.9)) c(pieces, price);
select after('taken back at once');

-- What a till, a document and a count are told: the article's own method counts, the shop's where it has none.
alter table spkfk disable trigger keep_stocked_goods;
create function piece(goods text, method text, usual text) returns text
language sql as $$
    update spkfk set chbjs = method where spid = goods;
    update gsetup set shurz = usual where shezmc = '缺省成本核算方法';
    update S_ConfigList set ChildItemInputValue = usual where ChildItemName = '缺省成本核算方法';
    select string_agg(c.costs, ' ' order by b.pihao)
    from Store_pihao_pici b
    cross join lateral (select string_agg(distinct trim_scale(round(w.cost, 2)) || '', '/') as costs from (
        select unit_cost(b.spid, b.hw, b.GuidPiCi) as cost
        union all select s.chbdj from book_stock(b.spid, b.hw, b.pihao) s
        union all select s.chbdj from stock_to_count(b.hw) s where s.GuidPiCi = b.GuidPiCi
        union all select o.chbdj from offers((select spbh from spkfk g where g.spid = b.spid)) o
        where o.batch = b.GuidPiCi) w) c
    where b.spid = goods;
$$;
select expect(method || ' in a shop with ' || usual, piece(:'single', method, usual), wanted)
from (values ('个别计价', '加权移动', '10 20'), ('加权移动', '个别计价', '15 15'), ('', '个别计价', '10 20'),
      ('', '加权移动', '15 15')) c(method, usual, wanted);

-- Consignment: no stock, bought in the moment it is sold, and like all others valued without tax.
select fresh('联营', '加权移动') as lent \gset
update spkfk set hshjj = 6.78, shlv = 13 where spid = :'lent';
select refused(format('select save(%L, %L, line(%L, 1, 1))', '120',
                      jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'), :'lent'), '6', '联营');
select save('220', jsonb_build_object('dwbh', :'partner'), line(:'lent', 3, 11.3)) as lent_sale \gset
select after('consignment sold');
select expect('one row, in and out',
              (select rkshl || ' ' || rkje || ' ' || chkshl || ' ' || chkje || ' ' || jcshl from splsk where spid = :'lent'), '3.00 18.00 3.00 18.00 0.00');
select red_reverse(:'lent_sale');
select after('consignment taken back');
select save('220', jsonb_build_object('dwbh', :'partner'), line(:'lent', 3, 11.3)) as lent_sale \gset
update spkfk set jj = 8 where spid = :'lent';
select save('223', jsonb_build_object('dwbh', :'partner'),
            line(spid, 3, 11.3, jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)))
from ywmxk where djbh = :'lent_sale';
select expect('consignment that comes back costs what it did', (select sum(chkje) from splsk where spid = :'lent'), 0.00);
\o
select * from faults;
