-- Goods that run short: reported, confirmed onto one list, requested from another store.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
update spkfk set kcsx = 1000, kcxx = 900 where spid in ('SPH00000001', 'SPH00000002');
update spkfk set kcsx = 0, kcxx = 0 where spid not in ('SPH00000001', 'SPH00000002');
insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('F2', 'BBB', '二店');

-- A report, kept as a draft on the way. The same draft can't be open twice.
select SPSmart_ImportStockOutGoodsBy_jwh('L', '', '测试');
select expect('short of the ceiling',
              (select string_agg(spid || (bhshl + kcshl), ' ' order by spid) from temp_StockoutRegisterDetail join spkfjc using (spid)),
              'SPH000000011000.00 SPH000000021000.00');
select SPSmart_StockOutGoodsSave_CaoGao('L', '', '', '', '', '', '测试'),
       SPSmart_StockOutGoodsSave_CaoGao('L', '', '', '', '', '', '测试');
select SPSmart_StockOutGoodsEdit_CaoGao('L', '', '', '', '', '', '测试');
select refused('select SPSmart_StockOutGoodsEdit_CaoGao(''L'', '''', '''', '''', '''', '''', ''测试'')', '4', '另一处');
update temp_StockoutRegisterDetail set bhshl = case spid when 'SPH00000001' then 7 else 0 end;
select djbh_new as report from SPSmart_StockOutGoodsBillTally('L', '', '', '', '', '', '测试') \gset
select expect('posted once', (select djbh_new from SPSmart_StockOutGoodsBillTally('L', '', '', '', '', '', '测试')),
              :'report'::text);

-- Confirmed by two at once, but ordered once. Another report of the same goods asks, and yes raises the quantity once.
create function confirm(lock text, report text) returns text
language plpgsql as $$
declare
    line SmartStockOutGoodsDetail;
begin
    insert into SmartStockOutGoodsMaster (GuidLock, djbh) values (lock, report);
    perform SPSmart_StockOutGoodsDetail(lock, '测试');
    select * into line from SmartStockOutGoodsDetail where GuidLock = lock;
    perform SPSmart_ConfirmStockOutGoodsHint(lock, line.RowGuid, line.spid, '测试')
        from SPSmart_ConfirmStockOutGoods(lock, line.RowGuid, line.spid, '测试') a
    where a."return" = '666666';
    return (select "return" from SPSmart_ConfirmStockOutGoods(lock, line.RowGuid, line.spid, '测试'));
end $$;
select expect('confirmed', confirm('A', :'report'), '0'), expect('confirmed by another', confirm('B', :'report'), '0');
select expect('ordered once', (select bhshl from SmartQuoteGoodsSumList), 7::numeric);
insert into temp_StockoutRegisterDetail (GuidLock, RowGuid, dj_sn, spid, bhshl) values ('M', 'M1', 1, 'SPH00000001', 7);
select expect('another report',
              (select confirm('C', djbh_new) from SPSmart_StockOutGoodsBillTally('M', '', '', '', '', '', '测试')), '0');
select expect('on the list', (select string_agg(spid || bhshl || OrderGoodsState, ' ') from SmartQuoteGoodsSumList),
              'SPH00000001141未订货');
select SPSmart_ConfirmStockOutGoodsNextBill_Init('A');
select expect('report done', (select is_zx from SmartStockoutRegisterMaster where djbh = :'report'), '是');

-- A warning by floor and ceiling brings the same list up to the floor.
select djbh_new as warning from SPSmart_StockCeilingFloorWarn('PC1', '2020-01-01', '2030-01-01', '测试') \gset
select expect('below the floor', (select count(*) from SmartStockUpDownWarnDetail where djbh = :'warning'), 2::bigint);
select expect('one line',
              (select "return" from SPSmart_ConfirmOrderGoods((select RowGuid from SmartStockUpDownWarnDetail where spid = 'SPH00000001'), '', '')), '666666');
select SPSmart_AutoOrderGoods(:'warning', '测试');
select expect('list',
              (select string_agg(q.spid || (q.bhshl + f.kcshl), ' ' order by q.spid) from SmartQuoteGoodsSumList q join spkfjc f using (spid)),
              'SPH00000001900.00 SPH00000002900.00');

-- What can't be sold is no stock, and loose units come out of packs.
update Store_pihao_pici set dangqzht = '锁定' where spid = 'SPH00000002';
update spkfk set kcxx = 900, kcsx = 900 where isno_chail = '是';
select djbh_new as locked from SPSmart_StockCeilingFloorWarn('PC1', '2020-01-01', '2020-01-01', '测试') \gset
select expect('locked',
              (select string_agg(spid || ' ' || kcshl, ',' order by spid) from SmartStockUpDownWarnDetail where djbh = :'locked' and spid <> 'SPH00000001'),
              'SPH00000002 0');
update Store_pihao_pici set dangqzht = '合格' where spid = 'SPH00000002';
update spkfk set kcxx = 0, kcsx = 0 where isno_chail = '是';

-- A goods that was on its way, and isn't after all, stands there twice. What is reported then is ordered once.
insert into SmartQuoteGoodsSumList (spid, bhshl, OrderGoodsState)
values ('SPH00000003', 1, '1未订货'), ('SPH00000003', 1, '1未订货');
select quote_goods('again', 'SPH00000003', 5);
select expect('added once', (select sum(bhshl) from SmartQuoteGoodsSumList where spid = 'SPH00000003'), 7::numeric);
delete from SmartQuoteGoodsSumList where spid = 'SPH00000003';

-- Requested from the other store, by one workstation only.
select SPSmart_PleaseGoodsImport('PC1', 'ALL'), SPSmart_PleaseGoodsImport('PC2', 'ALL');
select refused('select SPSmart_PleaseGoodsBillTally(''PC1'', '''', '''', ''总店'', '''', '''')', '6', '本店');
select quote_goods('late', 'SPH00000002', 3);
update temp_PleaseGoodsDetail set bhshl = bhshl - 5
where clientid = 'PC1' and spid = 'SPH00000001'; -- the other store has no more
select SPSmart_PleaseGoodsBillTally('PC1', '', '', '二店', '', '测试');
select expect('not requested',
              (select string_agg(spid || ' ' || trim_scale(bhshl), ', ' order by spid) from SmartQuoteGoodsSumList where OrderGoodsState = '1未订货'),
              'SPH00000001 5, SPH00000002 3');
delete from SmartQuoteGoodsSumList where OrderGoodsState = '1未订货';
select expect('seen by both stores',
              (select count(*) from SmartPleaseGoodsDetail join rec_ftphmx using (djbh, dj_sn) where bhshl = shl), 2::bigint);
select refused('select SPSmart_PleaseGoodsBillTally(''PC2'', '''', '''', ''二店'', '''', '''')', '3', '重新导入');
create function listed() returns text
language sql as $$ select string_agg(right(spid, 1) || ' ' || trim_scale(bhshl) || OrderGoodsState, ',' order by spid, OrderGoodsState)
    from SmartQuoteGoodsSumList $$;
select withdraw_requisition(djbh) from SmartPleaseGoodsMaster;
select expect('to be ordered again', listed(),
              (select string_agg(right(spid, 1) || ' ' || trim_scale(900 - kcshl - case right(spid, 1) when '1' then 5 else 0 end) || '1未订货', ',' order by spid)
                                               from spkfjc where spid in ('SPH00000001', 'SPH00000002')));
update SmartQuoteGoodsSumList set OrderGoodsState = '2已在途', bhshl = 10;
select save('120', jsonb_build_object('dwbh', (select min(dwbh) from mchk), 'hw', 'HWI00000001'), jsonb_build_array(
    jsonb_build_object('spid', 'SPH00000001', 'shl', 10, 'hshj', 11.3, 'hw', 'HWI00000001', 'pihao', 'R1', 'sxrq',
                       '2040-01'),
    jsonb_build_object('spid', 'SPH00000002', 'shl', 4, 'hshj', 11.3, 'hw', 'HWI00000001', 'pihao', 'R2', 'sxrq',
                       '2040-01')));
select expect('what has come in', listed(), '1 103已入库,2 62已在途,2 43已入库');

-- Of 30 pieces that have to be ordered, what the papers of a purchase say of each one: ordered, given up, arrived, refused,
-- in stock or taken out again. Each paper takes from the one before, so many pieces and so many that it refuses.
create function purchase(steps text) returns text
language plpgsql as $$
declare
    step text[];
    papers jsonb := '{}';
    line jsonb := '{"spid": "SPH00000001", "hshj": 11.3, "hw": "HWI00000001", "pihao": "Q", "sxrq": "2099-01"}';
begin
    delete from SmartQuoteGoodsSumList;
    perform quote_goods(new_guid(), 'SPH00000001', 30, dwmch => '甲');
    for step in select string_to_array(s, ' ') from unnest(string_to_array(steps, ', ')) s loop
        if step[1] = 'withdraw' then
            perform withdraw_document(papers ->> step[2]);
        elsif step[1] = 'restore' then
            perform restore_document(papers ->> step[2]);
        elsif step[1] = 'delete' then
            perform delete_document(papers ->> step[2]);
        elsif step[1] = 'reverse' then
            perform red_reverse(papers ->> step[2]);
        else
            papers := papers || jsonb_build_object(step[1], save(step[1], '{"dwbh": "DWI00000002", "hw": "HWI00000001"}',
                jsonb_build_array(line || jsonb_build_object('shl', step[2], 'jshshl', coalesce(step[3], '0')))));
            line := line || jsonb_build_object('xgdjbh', papers ->> step[1], 'recnum', 1);
        end if;
    end loop;
    return (select string_agg(trim_scale(l.shl) || l.state, ' ' order by l.state)
            from (select OrderGoodsState as state, sum(bhshl) as shl from SmartQuoteGoodsSumList group by 1) l);
end $$;
select format('select expect(%L, purchase(%1$L), %L)', steps, wanted), format('select after(%L)', steps)
from (values ('110 20', '101未订货 202已在途'), ('110 40', '402已在途'), ('110 20, withdraw 110', '301未订货'),
             ('110 20, withdraw 110, restore 110', '101未订货 202已在途'), ('110 20, delete 110', '301未订货'),
             ('110 30, 111 12, delete 110', '181未订货 122已在途'),
             ('110 30, 111 12, delete 110, delete 111', '181未订货 122已在途'),
             ('110 30, 111 30, 112 20 10', '101未订货 202已在途'), ('110 30, 111 30, 112 0 30', '301未订货'),
             ('110 30, 111 30, 112 20 10, delete 112', '302已在途'),
             ('110 30, 111 30, 112 20 10, 120 15', '101未订货 52已在途 153已入库'),
             ('110 30, 111 30, 112 20 10, 120 15, reverse 120', '101未订货 202已在途'),
             ('110 30, 120 12, delete 110', '181未订货 123已入库'), ('110 30, 120 30, reverse 120', '302已在途'),
             ('111 30, 112 20 10, 120 20', '101未订货 203已入库'), ('120 12, reverse 120', '301未订货')) s(steps, wanted) \gexec

-- A part of a request has been sent: that is on its way, the rest has to be ordered again.
delete from SmartQuoteGoodsSumList;
select quote_goods('part', 'SPH00000001', 30), SPSmart_PleaseGoodsImport('PC1', 'ALL'),
       SPSmart_PleaseGoodsBillTally('PC1', '', '', '二店', '', '测试');
select max(djbh) as request from SmartPleaseGoodsMaster \gset
select save('420', jsonb_build_object('bhdjbh', :'request', 'to_fdbs', 'BBB'), jsonb_build_array(
    jsonb_build_object('spid', 'SPH00000001', 'shl', 10, 'dj', 1, 'je', 10, 'hw', 'HWI00000001', 'xgdjbh', :'request',
                       'recnum', 1)));
select withdraw_requisition(:'request');
select expect('sent and to be ordered',
              (select string_agg(trim_scale(bhshl) || OrderGoodsState, ',' order by OrderGoodsState) from SmartQuoteGoodsSumList), '201未订货,102已在途');
select refused(format('select withdraw_requisition(%L)', :'request'), '3', '已经发货');

-- What somebody has ordered or requested by a paper of its own isn't proposed again, wherever it has got to.
select djbh_new as before from SPSmart_StockCeilingFloorWarn('PC1', '2020-01-01', '2020-01-01', '测试') \gset
select save('110', jsonb_build_object('dwbh', (select min(dwbh) from mchk)),
            '[{"spid": "SPH00000002", "shl": 20, "hshj": 11.3}]') as ordered \gset
select save('111', jsonb_build_object('dwbh', (select min(dwbh) from mchk)), jsonb_build_array(
    jsonb_build_object('spid', 'SPH00000002', 'shl', 8, 'hshj', 11.3, 'xgdjbh', :'ordered', 'recnum', 1)));
select save('410', '{"to_fdmch": "二店", "to_fdbs": "BBB", "yitiqu": "否", "is_zx": "否"}',
            '[{"spid": "SPH00000002", "shl": 30}]');
select djbh_new as later from SPSmart_StockCeilingFloorWarn('PC1', '2020-01-01', '2020-01-01', '测试') \gset
select expect('proposed less',
              (select b.bhshl - l.bhshl from SmartStockUpDownWarnDetail b join SmartStockUpDownWarnDetail l using (spid)
               where (spid, b.djbh, l.djbh) = ('SPH00000002', :'before', :'later')), 50.00);
\o
select * from faults;
