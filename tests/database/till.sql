\ir posting/invariants.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null

-- Cash, to the tenth of a yuan.
select open_bill() as bill \gset
select book('现金') as cash, stock('01010001') as amoxicillin \gset
select scan(:'bill', '01010001', 2), scan(:'bill', '6999002000108'), scan(:'bill', 'blgkl'),
       scan(:'bill', '03010001', 7.9);
select pay(:'bill');
select expect('takings', book('现金') - :cash, 55.0);
select expect('stock', :amoxicillin - stock('01010001'), 3.00);
select expect('round-off', (select moling from retmast where lshh = :'bill'), -0.05);

-- The answers got lost: the same calls again book nothing.
select pay(:'bill');
select expect('takings after a repeat', book('现金') - :cash, 55.0);

-- A member pays with card money, points, phone and cash, and the answer gets lost once. What points paid earns none.
select djbh_new, lshh_new as bill from SBP_ls_rq_InitializeNextBill('810', 'XSL', :'bill', 'LSA', '', 'WWW') \gset
select ye, jifen from Base_Info_Card where CardCode = '7WWW00001' \gset
select scan(:'bill', '01020001', 5), scan(:'bill', '02060001', 2);
select pay(:'bill', '{"储值卡": 50, "积分兑现": 1, "移动支付": 20}', '7WWW00001') from generate_series(1, 2);
select expect('card money', :ye - ye, 50.00) from Base_Info_Card where CardCode = '7WWW00001';
select expect('points', jifen - :jifen, round(123.6 * 122.6 / 123.6, 2) - 100) from Base_Info_Card
where CardCode = '7WWW00001';
select expect('phone', book('移动支付'), 20.00), expect('points cashed', book('积分兑现'), 1.00);
select refused('select SBP_ls_Card_ChongZhi(''LCZ1'', ''7WWW00001'', -9999, 0, '''', '''')', '5', '余额');

-- On credit, to somebody with a name.
select open_bill() as bill \gset
select scan(:'bill', '01050001', 3);
select refused(format('select pay(%L, %L)', :'bill', '{"欠款": 55.8}'), '1', '欠款必须有欠款人');
select pay(:'bill', '{"欠款": 55.8}', '6WWW00001');
select expect('debt', (select qianzhrxm || qianzhje from qianzhz where lshh = :'bill'), '王秀英55.80'),
       expect('book', book('欠款'), 55.80);
select refused(format('update qianzhz set qianzhje = -5 where lshh = %L', :'bill'), '1', '-5.00 不能小于零');
select sum(sshje) as taken from takings \gset
select clear_debt(:'bill', 55.80, 'test');
select expect('taken when the debt is paid', sum(sshje), :taken) from takings;
select expect('by tender', sum(t.sshje), case z.kind when 'cash' then 55.80 else 0 end)
from takings_by_tender t join zhbuzl z using (jsfsid)
where z.kind = 'credit' or (z.kind = 'cash' and t.shky = 'test') group by z.kind;

-- Money goes the way of the bill, whichever way it is paid, also for a client that doesn't ask before it books.
select open_bill() as bill \gset
select scan(:'bill', '01020001');
create function book_unasked(bill text, method text, money numeric) returns void
language plpgsql as $$
begin
    update tmp_pos_mast set sshje = 16.8 where lshh = bill;
    update tmp_pos_jels set sshje = case jsfsmch when method then money when '现金' then 16.8 - money else 0 end
    where lshh = bill;
    perform SBP_ls_rq_submit(bill, 'LSA', bill, '810', '', 'WWW');
end $$;
select refused(format(way, :'bill', method, money), '1', format('收款时“%s”的金额不能是 %s 元', wrong, amount))
from (select j.jsfsmch, -100, j.jsfsmch, -100.00 from tmp_pos_jels j where j.lshh = :'bill' and j.jsfsmch <> '现金'
      union all select '移动支付', 100, '现金', -83.20) t(method, money, wrong, amount),
     unnest(array['select pay(%L, jsonb_build_object(%L, %s), ''7WWW00001'')', 'select book_unasked(%L, %L, %s)']) way;
select pay(:'bill');

-- Only cash gives change, and what a card has paid has left it.
select open_bill() as bill \gset
select scan(:'bill', '01020001');
create function pay_as(bill text, method text, given numeric, kept numeric, change numeric) returns void
language plpgsql as $$
begin
    update tmp_pos_mast set sshje = 16.8 where lshh = bill;
    update tmp_pos_jels set (shkje, sshje, zhaol) = (0, 0, 0) where lshh = bill;
    update tmp_pos_jels set (shkje, sshje) = (given, kept) where lshh = bill and jsfsmch = method;
    update tmp_pos_jels set zhaol = change where lshh = bill and jsfsmch = '现金';
    perform SBP_ls_rq_submit(bill, 'LSA', bill, '810', '', 'WWW');
end $$;
select refused(format('select pay_as(%L, %L, 100, 16.8, 83.2)', :'bill', '银行转账'), '1', '只有现金可以找零');
select refused(format('select pay_as(%L, %L, 16.8, 16.8, 0)', :'bill', '储值卡'), '6', '没有从会员卡上扣除');
select pay(:'bill');
select refused('select SBP_ls_Card_ChongZhi(''LCZ2'', ''7WWW00001'', -100, 100, '''', '''')', '1', '不能同时赠送');
select refused('insert into qianzhz (lshh, qianzhje) values (''X'', -5)', '1', '不能小于零');

-- Suspended at one till, taken up at another; a third comes too late.
select open_bill() as bill \gset
select scan(:'bill', '01010004'), scan(:'bill', '02010001', 2);
insert into gz_pos_mast (gzdjbh, gzlshh, sktid) values ('GZH00000001', :'bill', 'LSA');
select copy_rows('tmp_pos_mxls', 'gz_pos_mxls', 'lshh', :'bill', '{"gzdjbh": "GZH00000001"}');
delete from tmp_pos_mxls where lshh = :'bill';
select SBP_ls_GuaZhang('810', 'XSL', :'bill', 'LSB', '', 'GZH00000001', 'WWW');
select expect('recalled lines',
              (select string_agg(plh || spmch || sshje, ' ' order by plh) from tmp_pos_mxls where lshh = :'bill'),
              '1头孢拉定胶囊15.60 2感冒灵颗粒27.60');
select refused(format('select SBP_ls_GuaZhang(%L, %L, %L, %L, %L, %L, %L)', '810', 'XSL', :'bill', 'LSC', '',
                      'GZH00000001', 'WWW'), '3', 'GZH00000001 已经被提取');
select pay(:'bill');

-- What expires or is held while its bill waits isn't handed over under the number of another batch.
select open_bill() as bill \gset
select scan(:'bill', '02040007', 1);
select GuidPiCi as held from tmp_pos_mxls where lshh = :'bill' \gset
update Store_pihao_pici set dangqzht = '召回' where GuidPiCi = :'held';
select refused(format('select pay(%L)', :'bill'), '6', '状态为“召回”');
delete from tmp_pos_mxls where lshh = :'bill';
select scan(:'bill', '02040007', 1), pay(:'bill');
select expect('another batch', (select count(*) from retmxls where lshh = :'bill' and GuidPiCi <> :'held'), 1);

-- How much the law allows has changed since these were scanned.
select open_bill() as bill \gset
select scan(:'bill', '01020001', 3);
update spkfk set MaxSaleVolume = 2 where spbh = '01020001';
select refused(format('select pay(%L)', :'bill'), '6', '最多只能销售 2，本单有 3');
update spkfk set MaxSaleVolume = 0 where spbh = '01020001';
select pay(:'bill');

-- A slip is priced at the station. Two cashiers open it; one is paid.
select open_bill('813', 'LHJ') as slip \gset
select scan(:'slip', '03010002', 30), scan(:'slip', '03010004', 20);
select SBP_ls_rq_copys(:'slip', '813', 'LHJ', 'LSA', 'WWW', 'A', 5, 1);
update tmp_pos_mast set sshje = 37.00 where lshh = :'slip';
select SBP_ls_rq_check_huajia(:'slip', 'LSA', '813');
insert into GSP_ChuFang_hz (djbh) values ('CFD1');
insert into GSP_ChuFang_mx (djbh, dj_sn, spid) select 'CFD1', 1, spid from spkfk where spbh = '03010002';
update tmp_pos_mast set chfdjbh = 'CFD1' where lshh = :'slip';
select close_prescription(:'slip'), SBP_ls_rq_huajia(:'slip', 'LSA', '');
select xiaoph from tmp_pos_mast where lshh = :'slip' \gset
select lshh_new as taken from SBP_ls_huajia_jiesuan(:'slip', 'LSB', 'WWW', 'ZYI00000009') \gset
select close_prescription(:'slip'), SBP_ls_rq_huajia(:'slip', 'LSA', '');
select refused(format('select pay(%L)', :'taken'), '2', :'taken'); -- it may hold less than the slip by now
select expect('a slip handed over twice', (select string_agg(xiaoph || sshje || copys, ' ') from tmp_pos_mast_hj),
              :'xiaoph' || '37.005');
-- Two stations change it at the same time: the second would undo what the first has written.
select open_bill('813', 'LHJ') as changed, open_bill('813', 'LHJ') as late \gset
select SBP_ls_huajia_djtiqu('813', 'LHJ', b, 'LSA', '', :'xiaoph', 'WWW') from unnest(array[:'changed', :'late']) b;
select SBP_ls_rq_huajia(:'changed', 'LSA', '', :'xiaoph');
select refused(format('select SBP_ls_rq_huajia(%L, %L, %L, %L)', :'late', 'LSB', '', :'xiaoph'), '3', '已经在另一台电脑上修改');
select refused(format('select SBP_ls_huajia_jiesuan(%L, %L, %L, %L)', :'slip', 'LSA', 'WWW', ''), '3', '已经修改');
\set slip :changed
select lshh_new as first from SBP_ls_huajia_jiesuan(:'slip', 'LSA', 'WWW', 'ZYI00000009') \gset
select lshh_new as second from SBP_ls_huajia_jiesuan(:'slip', 'LSB', 'WWW', 'ZYI00000010') \gset
select pay(:'first');
select refused(format('select pay(%L)', :'second'), '3', format('划价单 %s 已经结算', :'xiaoph'));
select SBP_ls_huajia_jiesuan_clear(:'first', :'slip', 'LSA');
select refused(format('select SBP_ls_rq_huajia(%L, %L, %L)', :'slip', 'LSA', ''), '3', '已经结算');
select expect('waiting slips', (select count(*) from tmp_pos_mast_hj), 0::bigint);

-- A customer doesn't come for his slip, but later with the same prescription.
update GSP_ChuFang_hz set is_zx = '否';
select open_bill('813', 'LHJ') as slip \gset
select scan(:'slip', '03010002', 30);
update tmp_pos_mast set chfdjbh = 'CFD1' where lshh = :'slip';
select close_prescription(:'slip'), SBP_ls_rq_huajia(:'slip', 'LSA', '');
select SBP_ls_huajia_BillDelete(xiaoph) from tmp_pos_mast_hj;
-- Another one wants his slip, but not what was prescribed.
select open_bill('813', 'LHJ') as slip, open_bill('813', 'LHJ') as changed \gset
select scan(:'slip', '03010002', 30), scan(:'slip', '03010004', 20);
update tmp_pos_mast set chfdjbh = 'CFD1' where lshh = :'slip';
select close_prescription(:'slip'), SBP_ls_rq_huajia(:'slip', 'LSA', '');
select SBP_ls_huajia_djtiqu('813', 'LHJ', :'changed', 'LSA', '', xiaoph, 'WWW') from tmp_pos_mast_hj;
delete from tmp_pos_mxls where lshh = :'changed' and spbh = '03010002';
select close_prescription(:'changed'), SBP_ls_rq_huajia(:'changed', 'LSA', '', xiaoph) from tmp_pos_mast_hj;
select expect('sold prescriptions', (select count(*) from GSP_ChuFang_hz where is_zx = '是'), 0::bigint);
-- Sold to somebody else, it stays so when that slip is deleted.
select open_bill() as bill \gset
select scan(:'bill', '03010002', 1);
update tmp_pos_mast set chfdjbh = 'CFD1' where lshh = :'bill';
select pay(:'bill');
select SBP_ls_huajia_BillDelete(xiaoph) from tmp_pos_mast_hj;
select expect('sold, and no slip', (select p.is_zx || count(s.*) from GSP_ChuFang_hz p left join tmp_pos_mast_hj s on true
                                    group by p.djbh), '是0');

-- Two of five boxes come back, then the rest; the card gets its money, and not more, and loses its points, also when it
-- has been reported lost, and when the shop takes none any more: nobody turns them into cash.
select open_bill() as bill \gset
select ye, jifen, ljxfe, stock('01020001') as ibuprofen from Base_Info_Card where CardCode = '7WWW00002' \gset
select scan(:'bill', '01020001', 5), scan(:'bill', '02060001', 1);
select pay(:'bill', '{"储值卡": 84}', '7WWW00002', rebate => 10);
select xiaoph, rq from retmast where lshh = :'bill' \gset
select expect('found by slip number',
              (select string_agg(xiaoph, '') from SBP_ls_pos_Refund(:'rq', '小票号', right(:'xiaoph', 5), 'WWW')), :'xiaoph');
select refused(format('select give_back(%L, 1, 6)', :'xiaoph'), '5', '布洛芬缓释胶囊”只剩 5 可退');
select refused(format('select give_back(%L, 1, 0.5)', :'xiaoph'), '1', '布洛芬缓释胶囊”不拆零销售');
update Base_Info_Card set IsNo_blocked = '是' where CardCode = '7WWW00002';
update zhbuzl set iskzf = '否' where kind = 'card';
select give_back(:'xiaoph', 1, 2) as refund \gset
select pay(:'refund', '{"储值卡": -30.4}', '7WWW00002');
select refused(format('select give_back(%L, 1, 4)', :'xiaoph'), '5', '布洛芬缓释胶囊”只剩 3 可退');
select give_back(:'xiaoph', 1, 3) as refund \gset
select pay(:'refund', '{"储值卡": -45.5}', '7WWW00002');
select give_back(:'xiaoph', 2, 1) as refund \gset
select refused(format('select pay(%L)', :'refund'), '5', '要按原方式退回“储值卡”8.10 元，其他方式最多退 9.80 元');
select pay(:'refund', '{"储值卡": -8.1}', '7WWW00002');
select expect('stock after the refund', stock('01020001'), :ibuprofen);
select expect('card after the refund', row(ye, jifen)::text, row(:ye, :jifen)::text) from Base_Info_Card
where CardCode = '7WWW00002';
update Base_Info_Card set IsNo_blocked = '否';
update zhbuzl set iskzf = '是' where kind = 'card';

-- Two tills give back the halves of 33.46, paid with 33.50: the later one knows that it is the last, or begins again.
select open_bill() as bill \gset
select scan(:'bill', '01020001', 2);
update tmp_pos_mxls set dj = 16.73 where lshh = :'bill';
select price_till_line(:'bill'), pay(:'bill');
select xiaoph from retmast where lshh = :'bill' \gset
select give_back(:'xiaoph', 1, 1) as first \gset
select lshh_new as second from SBP_ls_pos_RefundTally('PC1', :'xiaoph', 'LSB', 'ZYI00000009', '早班', 'WWW') \gset
select pay(:'first');
select refused(format('select pay(%L)', :'second'), '6', '应退 16.80 元');

-- Points have paid a part, and go back first: what stays was paid in cash, and has earned as many.
select jifen from Base_Info_Card where CardCode = '7WWW00001' \gset
select open_bill() as bill \gset
select scan(:'bill', '01020001', 2), pay(:'bill', '{"积分兑现": 10}', '7WWW00001');
select xiaoph from retmast where lshh = :'bill' \gset
select give_back(:'xiaoph', 1, 1) as refund \gset
select pay(:'refund', '{"积分兑现": -10}', '7WWW00001');
select expect('points for what stays', jifen - :jifen, 16.80) from Base_Info_Card where CardCode = '7WWW00001';
select give_back(:'xiaoph') as refund \gset
select pay(:'refund');

-- What was never paid isn't paid back: the debt grows less.
select open_bill() as bill \gset
select scan(:'bill', '01050001', 3);
select pay(:'bill', '{"欠款": 50}', '6WWW00001');
select xiaoph from retmast where lshh = :'bill' \gset
select give_back(:'xiaoph', 1, 1) as refund \gset
select refused(format('select pay(%L)', :'refund'), '5', '要按原方式退回“欠款”12.80 元，其他方式最多退 5.80 元');
select refused(format('select pay(%L, %L, rebate => 5)', :'refund', '{"欠款": -18.6}'), '1', '退货商品共 18.60 元，不能退 23.60 元');
select pay(:'refund', '{"欠款": -18.6}');
select expect('debt after the refund', (select qianzhje from qianzhz where lshh = :'bill'), 31.40);
update qianzhz set qianzhje = 0 where lshh = :'bill';

-- A gift comes back for nothing, and the goods for what they cost.
select open_bill() as bill \gset
select scan(:'bill', '01020001'), scan(:'bill', '01050001');
update tmp_pos_mxls set dj = 0, youxj = 98 where lshh = :'bill' and plh = 2;
select price_till_line(:'bill');
select pay(:'bill');
select xiaoph, book('现金') as cash, stock('01050001') as gifts from retmast where lshh = :'bill' \gset
select give_back(:'xiaoph', 2, 1) as refund \gset
select pay(:'refund');
select expect('gift', stock('01050001') - :gifts, 1.00), expect('for nothing', book('现金'), :cash::numeric);
select give_back(:'xiaoph', 1, 1) as refund \gset
select pay(:'refund');
select expect('goods', :cash - book('现金'), 16.80);

-- Two bought, one given. A rebate comes off the goods that it was given for, and
-- of a sale that comes back whole nothing stays in the books.
select open_bill() as bill \gset
select scan(:'bill', '01020001', 2), scan(:'bill', '01020001'), scan(:'bill', '01050001');
update tmp_pos_mxls set dj = 0, ysje = 0, youxj = 98 where lshh = :'bill' and plh = 2;
update tmp_pos_mxls set is_youhui = '否' where lshh = :'bill' and plh = 3;
select price_till_line(:'bill'), pay(:'bill', rebate => 3.05);
select xiaoph, djbh, book('现金') as cash from retmast where lshh = :'bill' \gset
select give_back(:'xiaoph', 3) as refund \gset
select pay(:'refund');
select expect('special price', :cash - book('现金'), 18.60);
select give_back(:'xiaoph') as refund \gset
select pay(:'refund');
select expect('the rest', :cash - book('现金'), 49.15);
select expect('books', (select row(sum(s.xshe), sum(s.ml), sum(s.chkshl))::text from splsk s
                        join retmxls l on l.djbh = s.djbh and l.plh = s.dj_sn
                        where :'xiaoph' in (l.xiaoph, l.sale_xiaoph)), '(0.00,0.00,0.00)');

-- Two bills of a member with what he gets for less once a day, both made before one was paid.
update gsetup set shurz = '是' where shezmc = '启用会员限购商品';
insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) select spid, '2000-01-01', '2099-12-31', 1, 5 from spkfk
where spbh = '01020003';
select open_bill() as first, open_bill() as second \gset
select scan(b, '01020003') from unnest(array[:'first', :'second']) b;
update tmp_pos_mxls set dj = 5, xiangoushl = shl where lshh in (:'first', :'second');
select price_till_line(b) from unnest(array[:'first', :'second']) b;
select pay(:'first', card => '6WWW00001');
select refused(format('select pay(%L, card => %L)', :'second', '6WWW00001'), '6', '每人限购 1 个，这张卡已经买过 1 个');

-- What was bought some days ago and comes back wasn't bought then. It isn't one more for today.
select xiaoph from retmast where lshh = :'first' \gset
select give_back(:'xiaoph') as refund \gset
update retmast set rq = '2026-03-14' where lshh = :'first';
update hyxgspcs set rq = '2026-03-14';
select pay(:'refund');
select expect('limited goods', (select string_agg(concat(rq, ': ', xsshl), ', ') from hyxgspcs), '2026-03-14: 0.00');
update hyxgspcs set xsshl = -2;
select expect('brings some back without a receipt, and gets one', l.quantity - l.bought, 1::numeric)
from hyxgspcs c cross join member_limits(c.cardid, c.spid, c.rq) l;

-- Ten loose capsules more than there are: the checkout opens a pack, at the pack's value.
update gsetup set shurz = '是' where shezmc = '启用商品自动拆零';
select open_bill() as bill \gset
select stock('990001') as loose, stock('01020001') as packs, book('库存商品') + book('商品销售成本') as worth \gset
select scan(:'bill', '990001', :loose + 10);
select SBP_ls_ChaiLing_ShouKuan('810', :'bill', 'LSA', 'WWW');
select expect('opened', row(stock('990001') - :loose, :packs - stock('01020001'))::text, '(20.00,1.00)');
select pay(:'bill');
select SBP_ls_ChaiLing_ShouKuan('810', :'bill', 'LSA', 'WWW');
select expect('left of the pack', stock('990001'), 10.00), expect('worth', book('库存商品') + book('商品销售成本'), :worth);

-- All packs and some loose units: there are enough of each alone, whichever is scanned first. Of several goods that are
-- short each is told.
create function told(bill text, codes text[], pieces numeric[]) returns text
language plpgsql as $$
declare
    last constant integer := (select coalesce(max(plh), 0) from tmp_pos_mxls where lshh = bill);
begin
    return (select min(w.told) from (
                select jsonb_agg(to_jsonb(g) || jsonb_build_object('plh', last + n, 'shl', pieces[n], 'dj', g.lshj)) as lines,
                       jsonb_agg(g.spid) as asked
                from unnest(codes) with ordinality c(code, n)
                cross join lateral till_goods(goods_of_code(c.code), 'WWW') g) added
            cross join lateral write_till_lines(bill, added.lines, added.asked) w);
end $$;
create function warned(what text, text text, pattern text, times bigint) returns void
language sql as $$ select expect(what, (select count(*) from regexp_matches(text, pattern, 'g')), times) $$;
select open_bill('810', 'XSL') as one, open_bill('810', 'XSL') as other, stock('01020001') as packs,
       stock('990001') + 1 as loose \gset
select warned('enough of the packs', told(:'one', array['01020001'], array[:packs]), '库存不足', 0),
       warned('enough of the units', told(:'other', array['990001'], array[:loose]), '库存不足', 0),
       warned('packs first', told(:'one', array['990001'], array[:loose]), '还要拆开 1 盒.*出库后库存为负数', 1),
       warned('units first', told(:'other', array['01020001'], array[:packs]), '还要拆开 1 盒.*出库后库存为负数', 1),
       warned('two goods', told(open_bill(), array['01020003', '01020011'], array[5000, 5000]), '出库后库存为负数', 2);
update S_ConfigList set ChildItemInputValue = '否' where ChildItemName = '允许零售负库存';
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
select refused(format('select told(%L, array[%L], array[1])', :'one', '990001'), '5', '还要拆开 1 盒');
update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '允许零售负库存';
update gsetup set shurz = '是' where shezmc = '允许零售负库存';
update gsetup set shurz = '否' where shezmc = '启用商品自动拆零';
select expect('nothing to open',
              (select "return" || strresult from SBP_ls_ChaiLing('SPH00000001', 'WWW')) like '666%没有对应的拆零商品%', true);

-- Goods without a batch yet: the shelf is known to lack them, also before the closing.
select open_bill() as bill \gset
select scan(:'bill', '990002', 2);
select pay(:'bill', at_once => false);
select expect('on the shelf', (select sum(shl) from batches_left join spkfk using (spid) where spbh = '990002'), -2.00);

-- A shop that closes its day: stock leaves then. Where nothing may be sold that isn't there, what waits counts as gone.
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
select open_bill() as bill \gset
select stock('060001') as bottles, stock('060001') - 1 as most \gset
select scan(:'bill', '060001', :most);
select pay(:'bill', at_once => false);
select open_bill() as late \gset
select refused(format('select scan(%L, %L, 2)', :'late', '060001'), '5', '库存不足');
select SBP_ls_rq('***********', 'WWW'), SBP_ls_rq('***********', 'WWW');
select expect('after the closing', stock('060001'), 1.00);

-- Another till sells all of the batch that two bills wait for. A fresh one serves, at its own cost, unless the cashier has chosen.
-- Once no batch has enough, several serve together; the bill costs what it did, to the cent.
alter table spkfk disable trigger keep_stocked_goods;
update spkfk set chbjs = '个别计价' where spbh = '01020004';
select open_bill() as first, open_bill() as second, open_bill() as chosen \gset
select scan(b, '01020004', 2) from unnest(array[:'second', :'chosen']) b;
update tmp_pos_mxls set is_xuanpihao = '是' where lshh = :'chosen';
select scan(:'first', '01020004', 50);
select pay(:'first'), pay(:'second');
select expect('from the next batch',
              (select string_agg(l.shl || ' ' || l.chbdj || ' ' || b.shl, ', ') from retmxls l join Store_pihao_pici b using (GuidPiCi)
                                      where l.lshh = :'second'), '2 8.16000 22.00');
select refused(format('select pay(%L)', :'chosen'), '5',
               (select '批号 ' || pihao || ' 可用 0瓶，需要 2瓶' from tmp_pos_mxls where lshh = :'chosen'));
select open_bill() as both, open_bill() as faster \gset
select scan(:'both', '01020004', 21);
update tmp_pos_mxls set dj = 1.23456 where lshh = :'both';
select price_till_line(:'both'), scan(:'faster', '01020004', 1), pay(:'faster');
with big as (update Store_pihao_pici b set shl = 10 from spkfk g
             where b.spid = g.spid and g.spbh = '01020004' and b.shl = 21 returning b.*)
insert into Store_pihao_pici select part.* from big, unnest(array[4, 7]) n,
    jsonb_populate_record(cast(null as Store_pihao_pici),
                          to_jsonb(big) || jsonb_build_object('guidpici', 'P' || n, 'pihao', 'P' || n, 'shl', n)) part;
select pay(:'both');
select expect('from three batches',
              (select string_agg(l.shl || ' ' || l.sshje || ' ' || b.shl, ', ' order by l.plh) || ' of ' || m.sshje + m.moling || ' in ' || m.mxls_count
                                     from retmast m join retmxls l using (lshh) join Store_pihao_pici b using (GuidPiCi)
                                     where m.lshh = :'both' group by m.lshh),
              '10 12.35 0.00, 4 4.94 0.00, 7 8.64 0.00 of 25.93 in 3');

-- What is taken off a bill is there for its other lines.
begin;
update Store_pihao_pici b set shl = 5 from spkfk g where (g.spid, g.spbh) = (b.spid, '01020004') and b.pihao in ('P4', 'P7');
update Store_pihao_pici b set shl = 0 from spkfk g
where (g.spid, g.spbh) = (b.spid, '01020004') and b.pihao not in ('P4', 'P7');
update gsetup set shurz = '是' where shezmc = '允许零售负库存';
select open_bill() as freed \gset
select from generate_series(1, 2) n, write_till_lines(:'freed', (
    select jsonb_build_array(to_jsonb(g) || jsonb_build_object('plh', n, 'shl', 3 + 2 * n, 'dj', g.lshj))
    from till_goods(goods_of_code('01020004'), 'WWW') g));
select from write_till_lines(:'freed', '[{"plh": 1, "shl": 0}]');
select string_agg(trim_scale(shl)::text, ' ' order by plh) as freed from tmp_pos_mxls where lshh = :'freed' \gset
rollback;
select expect('after one line has gone', :'freed', '5 2');

-- Each trace code goes with one part, also when there are halves of packs.
begin;
update Store_pihao_pici b set shl = case when b.pihao in ('P4', 'P7') then 0.5 else 2 end from spkfk g
where (g.spid, g.spbh) = (b.spid, '01020004') and b.sxrq <> (select min(o.sxrq) from Store_pihao_pici o
                                                                        where o.spid = b.spid);
select open_bill() as halves \gset
select scan(:'halves', '01020004', 0.5);
update tmp_pos_mxls l
set shl = 2.5, GuidPiCi = 'P4',
    msfx_TraceCode = (select string_agg(lpad(n || ',', 21, '8'), '' order by n) from generate_series(1, 3) n)
        where lshh = :'halves';
select spread_till_lines(:'halves');
select string_agg(shl || ':' || replace(msfx_TraceCode, '8', ''), ' ' order by plh) as codes from tmp_pos_mxls
where lshh = :'halves' \gset
rollback;
select expect('codes of three batches', :'codes', '0.5:1, 0.5: 1.5:2,3,');

-- Who brings a piece back gets none that has expired for it.
begin;
select open_bill() as swapped \gset
select scan(:'swapped', '01020001'), scan(:'swapped', '01020001', -1), scan(:'swapped', '03010001');
update Store_pihao_pici set sxrq = '2020-01'
where GuidPiCi in (select GuidPiCi from tmp_pos_mxls where (lshh, spbh) = (:'swapped', '01020001'));
select refused(format('select pay(%L)', :'swapped'), '6', '已过有效期');
rollback;

-- The head office stops a goods: no till sells it from then on, nor loose units of its packs, whatever is on its bill.
begin;
select open_bill() as recalled, open_bill() as loose \gset
select scan(:'recalled', '01020001');
select scan(:'loose', '990001');
set session_replication_role = replica;
update spkfk set shpzt = '停售' where spbh = '01020001';
reset session_replication_role;
select refused(format('select pay(%L)', bill), '6', '已停售，不能销售')
from unnest(array[:'recalled', :'loose']) bill;
select expect(g.spbh, t.CurrentState, '停售')
from spkfk g cross join lateral till_goods(array[g.spid], own_branch()) t where g.spbh in ('01020001', '990001');
rollback;

-- Of a drug whose codes nobody knows yet the first one says where that is done.
begin;
select open_bill() as unmatched \gset
select scan(:'unmatched', '01020001');
update spkfk set msfx_ProductCode = '', drug_ent_base_info_id = '', pizhwh = '国药准字H1' where spbh = '01020001';
select refused(format('select take_trace_code(%L, %L)', :'unmatched', '81999990000000000001'), '2',
               '还没有对码，请先在“获取追溯码资源码”里匹配');
rollback;

-- Nobody waits at the till for what is planned anew at each call, as a query in a function of plain SQL is.
begin;
select open_bill() as quick \gset
set local track_functions = 'all';
select from SPRetail_SelectInfo('spbh', '01020001', fdbs => 'WWW');
select till_offers(goods_of_code('01020001'), '', '', '2030-01-0108:00:00', 'WWW'), large_bills('2030-01-01', 'WWW');
select from write_till_lines(:'quick', (
    select jsonb_build_array(to_jsonb(g) || '{"plh": 1, "shl": 1}' || jsonb_build_object('dj', g.lshj))
    from till_goods(goods_of_code('01020001'), 'WWW') g), (select jsonb_agg(s) from unnest(goods_of_code('01020001')) s));
select pay(:'quick');
select count(*) as called,
       concat('', string_agg(f.funcname, ' ') filter (where l.lanname = 'sql' and p.prosrc ~ '\mfrom\M')) as slow
from pg_stat_xact_user_functions f join pg_proc p on p.oid = f.funcid join pg_language l on l.oid = p.prolang \gset
rollback;
select expect('seen', :called > 20, true), expect('planned anew', :'slow', '');

-- Of all open lines a bill has a few: each statement finds them, also when there were only two bills when the server
-- last counted, and a busy hour has left many since.
begin;
select open_bill() as one, open_bill() as other \gset
delete from tmp_pos_mxls where lshh not in (:'one', :'other');
select scan(b, '01020001') from unnest(array[:'one', :'other']) b, generate_series(1, 12);
analyze tmp_pos_mxls;
insert into tmp_pos_mxls (lshh) select 'B' || n % 100 from generate_series(1, 3000) n;
set local plan_cache_mode = force_generic_plan;
prepare lines(text) as select * from tmp_pos_mxls where lshh = $1;
create function plan_of(statement text) returns setof text language plpgsql as $$
begin
    return query execute 'explain ' || statement;
end $$;
select string_agg(line, ' ') as plan from plan_of('execute lines(''B1'')') line \gset
rollback;
select expect('reads all lines', :'plan' ~ 'Seq Scan', false);

-- What a line or a head has learned to say goes wherever the bill goes.
select expect(concat_ws(' ', source, target), array(select column_name::text from information_schema.columns
                                                    where table_name = source and is_identity = 'NO'
                                                    except select column_name from information_schema.columns
                                                    where table_name = target), array[]::text[])
from (values ('tmp_pos_mxls', 'gz_pos_mxls'), ('tmp_pos_mxls', 'tmp_pos_mxls_hj'), ('tmp_pos_mxls', 'zycf_shpmx'),
      ('pos_mxls', 'retmxls'),
             ('tmp_pos_mast', 'pos_mast'), ('pos_mast', 'retmast'), ('pos_jels', 'retjels')) copied(source, target);

-- The short way to sell is taken for most goods, and for none of whose stock something is to be told.
create temp table looked as
select till_sells_plainly(g.spid, batch, pieces) as isPlain, v.code
from spkfk g cross join unnest(array[1, 4, 30, 500]) pieces
cross join lateral (select b from till_batches(g.spid) b limit 1) first(batch)
cross join lateral stock_verdict('till', g.spid, '', '', '', pieces) v;
select expect('kept back', count(*), 0) from looked where isPlain and code <> 2;
select expect('ways', count(distinct isPlain), 2) from looked;

select after('a day at the till');
\o
select * from faults;
