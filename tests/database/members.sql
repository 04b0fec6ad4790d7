\ir posting/invariants.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null

create function card(code text) returns Base_Info_Card
language sql as $$ select * from Base_Info_Card where CardCode = code $$;
select CardID as id, jifen from card('6WWW00005') \gset

-- Points by hand and for gifts; a second press of the button changes nothing.
select djbh_new as first from SBP_ls_jifen_Update(:'id', 'LJF', 'WWW', 'A', 500, '补积分', '尹小满', 'press 1') \gset
select expect('the same press',
              (select djbh_new from SBP_ls_jifen_Update(:'id', 'LJF', 'WWW', 'A', 500, '补积分', '尹小满', 'press 1')), :'first');
insert into tmp_GiftExchange (GuidLock, cardid, GiftID, GiftName, shl, ExchangeJiFen)
values ('L1', :'id', 'LPI00000002', '抽纸', 2, 100), ('L1', :'id', 'LPI00000001', '鸡蛋10枚', 1, 300);
select djbh_new as first from SBP_ls_jifen_Reward(:'id', 'L1', 'JFD', 'WWW', 'A', '', '尹小满') \gset
select expect('the same exchange',
              (select djbh_new from SBP_ls_jifen_Reward(:'id', 'L1', 'JFD', 'WWW', 'A', '', '尹小满')), :'first');
select expect('points', (card('6WWW00005')).jifen, :jifen);
insert into Base_Info_Gift (GiftID, GiftCode, GiftName) values ('FREE', 'FREE', '布袋'); -- nobody has said for how many
insert into tmp_GiftExchange (GuidLock, cardid, GiftID, GiftName, shl, ExchangeJiFen)
values ('L2', :'id', 'LPI00000002', '抽纸', 1, 100), ('L2', :'id', 'FREE', '布袋', 1, 0);
select refused(format('select SBP_ls_jifen_Reward(%L, %L, %L, %L, %L, %L, %L)', :'id', 'L2', 'JFD', 'WWW', 'A', '', ''),
               '7', '“布袋”');
select refused(format('select SBP_ls_jifen_Update(%L, %L, %L, %L, -99999, %L, %L)', :'id', 'LJF', 'WWW', 'A', '', ''),
               '5', '不够扣减');

-- What a point pays, the shop says when the bill is posted, not the client.
update gsetup set shurz = '50' where shezmc = '积分兑现扣率';
select refused(format('select SBP_ls_JiFenDuiXian(%L, %L, %L, %L, 100, 1, 100, %L, %L)', :'id', 'LJF', 'WWW', 'A', '',
                      ''), '1', '兑现 1.00 元需要 50');
update gsetup set shurz = '100' where shezmc = '积分兑现扣率';

-- A top-up: cash into the till, a gift on top. Both functions are called, the money counts once. It isn't in the drawer of the
-- slip station, which has none, although she was there last.
insert into retskyls (djbh, guard_sn, shky, taking)
values ('XSLLSA1', 1, '尹小满', nextval('taking_serial')), ('LHJLSB1', 1, '尹小满', nextval('taking_serial'));
select book('现金') as cash \gset
select SPC_ZD_Update_Card_ChuZhi('LCZ00019999', '7WWW00003', 200, 20, '尹小满', '充值', 'WWW');
select SBP_ls_Card_ChongZhi('LCZ00019999', '7WWW00003', 200, 20, '尹小满', '充值', '是', 'WWW');
select expect('top-up', row((card('7WWW00003')).ye, (card('7WWW00003')).ljCashMoney, book('现金') - :cash)::text,
              '(430.00,400.00,200.00)');
select expect('its drawer', (select sktid from drawer_cash where djbh = 'LCZ00019999'), 'LSA');
-- Who takes the money for slips has no shift, or hers is at the till where she was before.
insert into retmast (lshh, sktid, shky, rq, taking)
values ('SLIP', 'LSC', '尹小满', to_char(clock_timestamp(), 'yyyy-mm-dd'), nextval('taking_serial'));
select take_cash('LCZ00019996', 5, '', '尹小满'), take_cash('LCZ00019996', -5, '', '尹小满');
select expect('the drawer of her last bill', (select min(sktid) from drawer_cash where djbh = 'LCZ00019996'), 'LSC');
delete from retmast where lshh = 'SLIP';
-- Her name was corrected since her shift began.
insert into retskyls (djbh, guard_sn, shky, shkyid, taking)
select 'XSLLSD1', 1, '尹小曼', ZhyID, nextval('taking_serial') from S_Info_ZhiYuan where ZhyName = '尹小满';
select take_cash('LCZ00019995', 5, '', '尹小满'), take_cash('LCZ00019995', -5, '', '尹小满');
select expect('the drawer of her shift', (select min(sktid) from drawer_cash where djbh = 'LCZ00019995'), 'LSD');
delete from retskyls where djbh = 'XSLLSD1';
select refused('select SBP_ls_Card_ChongZhi(''LCZ00019999'', ''7WWW00003'', 300, 0, '''', '''')', '3', '另一笔金额');
select refused('select SBP_ls_Card_ChongZhi(''LCZ00019997'', ''7WWW00003'', 100.555, 0, '''', '''')', '1', '两位小数');

-- What was given doesn't become cash, whichever way it goes: with another entry, or into goods and back.
create function top_up(cash numeric, gift numeric) returns void language sql as
    $$ select SBP_ls_Card_ChongZhi(next_number('LCZ'), '7WWW00003', cash, gift, '', '因故') $$;
select card_cash(CardID) as paid from Base_Info_Card where CardCode = '7WWW00003' \gset
select top_up(0.01, 1000);
select refused(format('select top_up(%s, 0)', -:paid - 1), '5', '自己付的还有 ' || :paid + 0.01);
select move_card(CardID, 'XSL1', '消费', -ye), move_card(CardID, 'XSQ1', '消费', ye) from Base_Info_Card
where CardCode = '7WWW00003';
update DAT_CardRecords set CreateDateTime = '2000-01-01' where djbh = 'XSL1';     -- the clock has gone back
select expect('paid', card_cash(CardID), :paid + 0.01) from Base_Info_Card where CardCode = '7WWW00003';
select top_up(-:paid - 0.01, -1000);

select refused(format('update Base_Info_Card set koul = %s', rate), '1', '折扣率 ' || rate)
from (values (0), (0.88), (101)) r(rate);
update Base_Info_Card set IsNo_blocked = '是' where CardCode = '7WWW00003';
select refused('select SBP_ls_Card_ChongZhi(''LCZ00019998'', ''7WWW00003'', 10, 0, '''', '''')', '6', '7WWW00003');
-- Nor does it pay, which is said before any other money moves.
select open_bill() as bill \gset
select scan(:'bill', '01020001');
update tmp_pos_mast set sshje = 16.8 where lshh = :'bill';
update tmp_pos_jels set sshje = 16.8, cardid = (card('7WWW00003')).CardID where lshh = :'bill' and jsfsmch = '储值卡';
select refused(format('select SBP_ls_rq_check(%L, %L, %L)', :'bill', 'LSA', '810'), '6', '7WWW00003 已停用或挂失');

select SPC_ZD_CardChangePasswordRecord('7WWW00003', 'cipher', '', '尹小满', '', 'WWW');
select refused('select SPC_ZD_CardChangePasswordRecord(''7WWW00003'', ''other'', ''guess'', '''', '''', ''WWW'')', '6',
               '7WWW00003 的原密码不正确');

-- Which multiplier counts: the highest rule that fits. Herbs 2, low margin 0.5, listed goods 3 (4 on points days), special prices 0.
truncate CuXiao_jfbs_Rule;
insert into CuXiao_jfbs_Rule (FangAnCode, youxj, FangAnName, QueryCondition, jfbs_jfr, jfbs_fjfr) values
    ('jfbs1', 1, '缺省', '全部', 5, 1), ('jfbs2', 2, '中药', '中药', 5, 2), ('jfbs3', 3, '低毛利', '21', 5, 0.5),
    ('jfbs4', 4, '特殊', '自定义', 5, 5), ('jfbs5', 5, '特价', '特价商品', 0, 0);
insert into CuXiao_jfbs_zdyspmx (spid, jfbs_jfr, jfbs_fjfr) select spid, 4, 3 from spkfk where spbh = '01020003';
insert into CuXiao_jfr (youxj, jfr) values (1, 15);
update spkfk set is_tjsp = '是' where spbh = '01020002';
insert into pos_mxls (lshh, plh, spid, sshje) select spbh, 1, spid, 10 from spkfk;
select expect('points for ' || code || ' on the ' || day, round((select p.points from earned_points(code, '2026-03-' || day) p), 2), points)
from (values
    ('02010002', '16', 10.00), ('03010002', '16', 20.00), ('01010007', '16', 5.00), ('01020003', '16', 30.00), ('01020002', '16', 0.00),
    ('02010002', '15', 50.00), ('01020003', '15', 40.00)) c(code, day, points);
delete from pos_mxls;
select SPRetail_CuXiao_jfbs_Rule('PC1', '否', 'WWW');
update CuXiao_jfbs_Rule set jfbs_jfr = null where youxj = 2;
select refused('select SPRetail_CuXiao_jfbs_Rule(''PC1'', ''否'', ''WWW'')', '1', '“中药”的积分倍数');

-- A member pays the limit price for two boxes; the day's count is kept, and goes down when they come back.
select open_bill() as bill \gset
select scan(:'bill', '02010001', 2);
update tmp_pos_mxls set xiangoushl = shl where lshh = :'bill';
select pay(:'bill', '{}', '6WWW00001');
select expect('limited goods', (select xsshl from hyxgspcs where cardid = 'CID00000001'), 2::numeric);

-- Rewards for large bills, as long as they run and the shop gives any.
insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney, DiscountRate, cxjsrq, fdbs)
values
    (1, '满50减5', 50, 5, 0, '', 'WWW'), (2, '满100打9折', 100, null, 90, '2026-03-16', ''), (1, '过期', 60, 50, 0, '2020-01-01', ''), (1, '别店', 60, 50, 0, '', 'W02');
select expect('no rewards', large_bills('2026-03-16', 'WWW'), '[]');
update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用满一定金额优惠促销';
select expect('rewards',
              (select string_agg(concat_ws(' ', r ->> 'name', r ->> 'off', r ->> 'rate'), ', ') from jsonb_array_elements(large_bills('2026-03-16', 'WWW')) r),
              '满50减5 5 100, 满100打9折 0 90');

-- A member day at 88 percent, but not for everything.
select base_hyrcxfa(70); -- by a client that hasn't heard of the rate in force
insert into cuxhyrspmx (spid) select spid from spkfk where spbh = '02010002';
select expect('price on a member day', string_agg(is_zhksp || zhkj, ' ' order by spbh), '是12.1440 否13.7280')
from (select * from SPRetail_SelectInfo('spbh', '02010001')
      union all select * from SPRetail_SelectInfo('spbh', '02010002')) g;

-- Pay less from two boxes on.
insert into temp_cuxfamx (cxfabh, plh, spid) select 'CX7000001', 1, spid from spkfk where spbh = '02010002';
select SPRetail_PromotionManage('PC1', 'CX7000001', '买2减3', 7, '', 2, 3, 'WWW'),
       SPRetail_PromotionManage('PC1', 'CX7000001', '买2减3', 7, '', 2, 3, 'WWW');
select expect('promotion',
              (select string_agg(youxj || ' ' || cxshl || ' ' || cxje, ',') from cuxfamx where cxfabh = 'CX7000001'), '7 2 3');

select expect('who has lowered prices can be found',
              (select UserOperation from S_Logs where RunModuleName = '促销方案'), '保存: CX7000001 买2减3 02010002');

select after('cards and promotions');
\o
select * from faults;
