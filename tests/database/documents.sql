-- Every kind of document, posted as the form does it, with the invariants behind each step.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set goods SPH00000094
\set herb SPH00000259
\set hall HWI00000001
select dwbh as supplier from mchk where OperationMode like '%生产%' or EnterpriseType like '%生产%' limit 1 \gset
select hw as store from huoweizl where hw not in ('HWI00000001', 'HWI00001000', 'HWI00001001') order by hw limit 1 \gset
update mchk set xsxde = 0;
select dwbh as customer from mchk where dwbh not in (:'supplier', 'DWI00010000') order by dwbh desc limit 1 \gset

-- What has always been there goes back at the price at which it was entered, too.
select replace(replace(replace(zdysqls, ':v_get', '''02080004'''), ':fdbs', '''WWW'''), ':hz_dwbh', quote_literal(m.dwbh)) as returnable
from zl_sel_fa join mchk m on m.danwbh = '01020003' where fangabh = 'SP_TG' \gset
select expect('price of a return', (select string_agg(trim_scale(hshjj) || '', ' ' order by hshjj) from (:returnable) r),
              '17.43 17.97');

-- Purchase: plan, order, receipt, inspection, into stock.
select save('100', jsonb_build_object('dwbh', :'supplier'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 100, 'hshj', 11.3))) as plan \gset
select save('110', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 100, 'hshj', 11.3, 'xgdjbh', :'plan', 'recnum', 1))) as ordered \gset
select after('order');
select expect('plan finished', (select is_zx from jxjhhz where djbh = :'plan'), '是');
select save('111', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 90, 'hshj', 11.3, 'xgdjbh', :'ordered', 'recnum', 1))) as arrival \gset
select expect('order open', (select yiwchsl || is_zx from jxddmx where djbh = :'ordered'), '90否');
select save('112', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 85, 'jshshl', 5, 'hshj', 11.3, 'xgdjbh', :'arrival', 'recnum',
                       1))) as inspection \gset
select expect('arrival finished, rejects included', (select is_zx from gsp_jxdjhz where djbh = :'arrival'), '是');
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', :'hall'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 60, 'hshj', 11.3, 'pihao', 'A', 'sxrq', '2099-05', 'hw', :'hall',
                       'xgdjbh', :'inspection', 'recnum', 1),
    jsonb_build_object('spid', :'goods', 'shl', 25, 'hshj', 11.3, 'pihao', 'B', 'sxrq', '2098-05', 'hw', :'hall',
                       'xgdjbh', :'inspection', 'recnum', 1),
    jsonb_build_object('spid', :'herb', 'shl', 10, 'hshj', 2.26, 'pihao', 'H', 'sxrq', '2098-05', 'hw',
                       :'hall'))) as purchase \gset
select after('purchase');
select expect('stock', (select kcshl || ' ' || kcje || ' ' || zhjj from spkfjc where spid = :'goods'),
              '85.00 850.00 11.30000');
select expect('inspection finished', (select is_zx from jxdjhz where djbh = :'inspection'), '是');
select refused(format($c$select save('120', '{"dwbh": "%1$s", "hw": "%2$s"}',
                                     '[{"spid": "%3$s", "shl": 1, "hshj": 1, "hw": "%2$s", "xgdjbh": "%4$s", "recnum": 1}]')$c$,
                      :'supplier', :'hall', :'goods', :'inspection'), '3', '只剩 0');

-- Goods typed beside those of an order are of the order, as long as it has any open.
select save('110', jsonb_build_object('dwbh', :'supplier'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 25, 'hshj', 5))) as ordered \gset
select save('111', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 15, 'hshj', 5, 'xgdjbh', :'ordered', 'recnum', 1),
    jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 0),
    jsonb_build_object('spid', :'goods', 'shl', 12, 'hshj', 5, 'pihao', 'B'),
    jsonb_build_object('spid', :'herb', 'shl', 1, 'hshj', 5))) as arrival \gset
select expect('come of the order, and beyond it',
              (select string_agg(concat(trim_scale(shl), pihao, ' ', trim_scale(hsje), ' ', xgdjbh = :'ordered'), ', ' order by dj_sn)
               from gsp_jxdjmx where djbh = :'arrival'), '15 75 t, 3 0 f, 10B 50 t, 1 5 f, 2B 10 f');
select expect('order finished', (select is_zx from jxddhz where djbh = :'ordered'), '是');
select delete_document(:'arrival');
select delete_document(:'ordered');

-- What will never come of an order is given up. What has come stays, and is given back to it all the same.
create function rest(djbh text) returns text
language plpgsql as $$
declare
    state text;
begin
    execute format('select is_zx from %I h where h.djbh = $1', lower((rule_of(djbh)).headtb)) into state
        using rest.djbh;
    return state || (select trim_scale(sum(quantity)) from open_lines(rest.djbh));
end $$;
select save('110', jsonb_build_object('dwbh', :'supplier'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 100, 'hshj', 11.3))) as late \gset
select save('111', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 60, 'hshj', 11.3, 'xgdjbh', :'late', 'recnum', 1))) as part \gset
select withdraw_document(:'late');
select expect('the rest is given up', rest(:'late'), '是0');
select refused(format('select withdraw_document(%L)', :'late'), '3', '已被别人执行');
select restore_document(:'late');
select expect('it comes after all', rest(:'late'), '否40');
select delete_document(:'late');
select expect('given up where it is offered', rest(:'late'), '是0');
select after('rest given up');
select delete_document(:'part');
select expect('nothing has come', rest(:'late'), '否60');
select delete_document(:'late');

-- Sale over two batches: the one that expires first goes first, the line becomes two.
select save('220', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 40, 'hshj', 22.6, 'hw', :'hall'))) as sale \gset
select after('sale');
select expect('batches of the sale',
              (select string_agg(pihao || shl || ' ' || je || ' ' || chbje || ' ' || ml, ',' order by dj_sn) from ywmxk where djbh = :'sale'),
              'B25.00 500.00 250.00 250.00,A15.00 300.00 150.00 150.00');
select expect('owed', (select yshye from mchk where dwbh = :'customer'), 904.00);
select expect('last price', (select lasthshsj from tejia where dwbh = :'customer' and spid = :'goods'), 22.6);
select refused(format($c$select save('220', '{"dwbh": "%s"}', '[{"spid": "%s", "shl": 46, "hshj": 1, "hw": "%s"}]')$c$,
                      :'customer', :'goods', :'hall'), '5', '库存不足');

-- Sales return: 5 of the first line come back into their batch at the cost then issued.
select save('221', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 22.6, 'hw', :'hall', 'xgdjbh', :'sale', 'recnum', 1,
                       'guidpici', (select GuidPiCi from ywmxk
                                    where djbh = :'sale' and dj_sn = 1)))) as return_slip \gset
select save('222', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)) from jxdjmx l where djbh = :'return_slip')) as return_check \gset
select save('223', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)) from jxdjmx l where djbh = :'return_check')) as returned \gset
select after('sales return');
select expect('return', (select shl || ' ' || je || ' ' || ml from ywmxk where djbh = :'returned'),
              '-5 -100.00 -50.00');
select expect('owed after the return', (select yshye from mchk where dwbh = :'customer'), 791.00);
select expect('batch B', (select shl from Store_pihao_pici where pihao = 'B' and spid = :'goods'), 5.00);
select refused(format('select red_reverse(%L)', :'sale'), '3', '已被后续单据 ' || :'return_slip');
select red_reverse(:'returned');
select after('return reversed');
select refused(format('select red_reverse(%L)', :'returned'), '1', '');
select expect('stock after the reversal', (select kcshl from spkfjc where spid = :'goods'), 45.00);

-- Purchase return.
select save('123', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 11.3, 'hw', :'hall', 'pihao', 'A'))) as sent_back \gset
select after('purchase return');
select expect('supplier', (select yfye from mchk where dwbh = :'supplier'), 85 * 11.3 + 22.6 - 56.5);
select red_reverse(:'sent_back');
select after('purchase return reversed');

-- Prices agreed afterwards: 45 of the 85 that were there together are left, and cost alike.
select jsonb_build_object('spid', :'goods', 'shl', 60, 'yhshj', 11.3, 'nhshj', 12.43, 'je', 60, 'hsje', 67.8, 'hw',
                          :'hall', 'xgdjbh', :'purchase', 'recnum', 1, 'guidpici',
                          (select GuidPiCi from Store_pihao_pici where spid = :'goods' and pihao = 'A')) as correction \gset
select refused(format('select save(%L, %L, %L)', '117', jsonb_build_object('dwbh', :'supplier'),
                      jsonb_build_array(:'correction'::jsonb || '{"nhshj": 11.3}')), '1', '新价和原价相同');
select save('117', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(:'correction'::jsonb)) as dearer \gset
select after('supplier price');
select expect('value', (select kcje from spkfjc where spid = :'goods'), 481.76);
select refused(format('select save(%L, %L, %L)', '117', jsonb_build_object('dwbh', :'supplier'),
                      jsonb_build_array(:'correction'::jsonb)), '3', '按 11.30 元成交的只有 0');
select refused(format('select red_reverse(%L)', :'purchase'), '3', '后续单据');
select red_reverse(:'dearer');
select after('supplier price reversed');
select expect('value as before', (select kcje from spkfjc where spid = :'goods'), 450.00);
select save('217', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(jsonb_build_object(
    'spid', :'goods', 'shl', 10, 'yhshj', 22.6, 'nhshj', 21.47, 'je', -10, 'hsje', -11.3, 'hw', :'hall', 'xgdjbh',
    :'sale', 'recnum', 2))) as cheaper \gset
select after('customer price');
select expect('prices that stand',
              (select string_agg(trim_scale(price) || '*' || quantity, ' ') from standing_prices(:'sale', 2)), '22.6*5.00 21.47*10');

-- What can't be, however it came into the document. Each line differs in one thing from one that could be saved.
select dwbh as stranger from mchk where dwbh not in (:'supplier', :'customer', 'DWI00010000') limit 1 \gset
create temp table wrong (type text, partner text, line jsonb, code text, words text);
insert into wrong
select type, case who when 'other' then :'stranger' when 'supplier' then :'supplier' else :'customer' end,
       jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 10, 'hw', :'hall') || line::jsonb, code, words
from (values
    ('220', 'customer', '{"shl": -5}', '1', '数量必须大于零'),
    ('220', 'customer', '{"shl": 0}', '1', '数量必须大于零'),
    ('220', 'customer', '{"shl": 0.005}', '1', '两位小数'),
    ('812', 'customer', '{"shl": 0.5}', '1', '不拆零销售'),
    ('120', 'supplier', '{"hshj": -8}', '1', '单价不能小于零'),
    ('316', 'customer', '{"baosshl": -1}', '1', '数量必须大于零'),
    ('888', 'customer', '{"jifenzj": 0}', '1', '积分不能为零'),
    ('315', 'customer', '{"baosshl": 3, "baoyshl": 2}', '1', '只能填一个'),
    ('315', 'customer', '{}', '1', '还没有填写'),
    ('120', 'supplier', '{"sxrq": "2028-02-30"}', '1', '没有这一天'),
    ('130', 'supplier', '{"sxrq": "2801-01"}', '1', '没有这一天'),
    ('352', 'supplier', '{"diaorsl": 1, "baozhiqi": "2026-13-01"}', '1', '没有这一天'),
    ('220', 'customer', '{"gsp_check": "不合格"}', '6', '检验不合格'),
    ('121', 'other',    format('{"guidpici": "%s"}', (select GuidPiCi from Store_pihao_pici where spid = :'goods' and pihao = 'A' limit 1)), '1', '供应的'),
    ('221', 'other',    format('{"xgdjbh": "%s", "recnum": 1}', :'sale'), '1', '不是“'),
    ('221', 'customer', format('{"xgdjbh": "%s", "recnum": 1, "spid": "%s"}', :'sale', :'herb'), '1', '不是商品'),
    ('221', 'customer', format('{"xgdjbh": "%s", "recnum": 9}', :'sale'), '3', '已经没有'),
    ('221', 'customer', format('{"xgdjbh": "%s", "recnum": 1, "shl": 26}', :'sale'), '3', '只剩 20'),
    ('221', 'customer', format('{"xgdjbh": "%s", "recnum": 1, "hshj": 22.61}', :'sale'), '3', '按 22.61 元成交的只有 0'),
    ('221', 'customer', format('{"xgdjbh": "%s", "recnum": 2, "shl": 6, "hshj": 22.6}', :'sale'), '3', '只有 5'),
    ('217', 'customer', format('{"xgdjbh": "%s", "recnum": 1, "shl": 5000, "yhshj": 22.6}', :'sale'), '3', '只剩 20'),
    ('217', 'customer', '{"yhshj": 22.6}', '1', '没有原单据')) w(type, who, line, code, words);
select refused(format('select save(%L, %L, %L)', type, jsonb_build_object('dwbh', partner), jsonb_build_array(line)),
               code, words) from wrong;

-- What fails its inspection goes no further, and an inspection that is deleted gives back what it had taken.
select save('111', jsonb_build_object('dwbh', :'supplier'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 9, 'hshj', 10))) as arrived \gset
select refused(format('select save(%L, %L, %L)', '112', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'dhshl', 9, 'shl', 5, 'hshj', 10))), '1', '请填写不合格数');
select save('112', jsonb_build_object('dwbh', :'supplier'), (
    select jsonb_agg(jsonb_build_object('spid', :'goods', 'hshj', 10, 'xgdjbh', :'arrived', 'recnum', 1) || l)
    from (values ('{"shl": 3, "gsp_check": "不合格"}'::jsonb), ('{"shl": 0, "jshshl": 1, "gsp_check": "合格"}'),
                 ('{"shl": 3, "jshshl": 2, "gsp_check": "合格"}')) w(l))) as inspected \gset
select expect('goes on', (select string_agg(trim_scale(quantity)::text, ' ') from open_lines(:'inspected')), '0 0 3');
-- Inspectors of the administration read it so.
select regexp_replace(replace(regexp_replace(zdysqls, ':(zydengji|start_rq)', '''''', 'g'), ':end_rq', '''~'''), ':[a-z]+', '''%%''', 'g')
    as record from queryset where datasetchn = '验收记录' \gset
select expect('recorded',
              (select string_agg(concat_ws(' ', trim_scale(hgshl), trim_scale(yshbhgshl), gsp_check, ChuLiCuoShi), ', ')
               from (:record) r where djbh = :'inspected'), '0 3 不合格 拒收, 0 1 不合格 拒收, 3 2 部分不合格 拒收');
select expect('nobody has inspected the herb', (select string_agg(concat(spid, gsp_check, ChuLiCuoShi, hgshl, yshbhgshl), ' ')
                                                from (:record) r where djbh = :'purchase'), :'herb' || '未检直接入库');
select expect('all taken', (select quantity from open_lines(:'arrived')), 0.00);
select refused(format('update mchk set beactive = ''清'', yshye = 0 where dwbh = %L', :'supplier'), '6', :'inspected');
select delete_document(:'inspected');
select expect('open again', (select quantity from open_lines(:'arrived')), 9.00);
select refused(format('select delete_document(%L)', :'sale'), '6', '已记账');

-- A withdrawn order isn't carried out, whoever has it open.
select save('351', jsonb_build_object('duifbsh', 'L1'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'diaorsl', 2, 'diaordj', 1, 'hw',
                                                 :'hall'))) as withdrawn \gset
select delete_document(:'withdrawn');
select refused(format('select save(%L, %L, %L)', '352', jsonb_build_object('hw', :'hall'),
                      jsonb_build_array(jsonb_build_object(
    'spid', :'goods', 'diaorsl', 2, 'diaordj', 1, 'hw', :'hall', 'xgdjbh', :'withdrawn', 'recnum', 1))), '3', '已经没有');

-- Inside the house.
select save('314', jsonb_build_object('dchw', :'hall', 'drhw', :'store'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 12, 'dbdj', 10.0123, 'dbje', 120.15))) as move \gset
select expect('amount of the move',
              (select concat_ws(' ', c.je, c.hsje, h.dbje, m.dbje) from cwk c join dbhz h using (djbh) join dbmx m using (djbh) where djbh = :'move'),
              '120.15 120.15 120.15 120.15');
select after('move');
select expect('where 12 and 13 pieces lie that came in as those of the store', (select string_agg(h.hw, ' ' order by n)
    from Store_pihao_pici b, generate_series(12, 13) n, batch_now(b.GuidPiCi, n) h
    where (b.spid, b.hw, b.pihao) = (:'goods', :'store', 'A')), concat(:'store', ' ', :'hall'));
select save('316', jsonb_build_object('hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'baosshl', 3, 'syje', 30, 'hw', :'hall', 'pihao',
                                                 'A')));
select refused(format('select save(%L, %L, %L)', '316', jsonb_build_object('hw', :'store'),
                      jsonb_build_array(jsonb_build_object('spid', :'goods', 'baosshl', 1, 'hw', :'hall', 'pihao',
                                                           'A'))), '1', '明细里有不在');
select save('317', jsonb_build_object('hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'baoyshl', 1, 'syje', -10, 'hw', :'hall', 'pihao',
                                                 'A')));
-- One is missing of what was counted in two parts, whatever the book said when that was typed.
select GuidPiCi as batch, shl as held from Store_pihao_pici
where spid = :'goods' and hw = :'hall' and pihao = 'A' and shl > 0 limit 1 \gset
select jsonb_build_object('spid', :'goods', 'hw', :'hall', 'guidpici', :'batch', 'zhmshl', 999, 'psshl', 999, 'psje',
                          999, 'pdbz', '是') as counted \gset
select save('323', jsonb_build_object('hw', :'hall'),
            jsonb_build_array(:'counted'::jsonb || jsonb_build_object('shpshl', :held - 5),
                                                                       :'counted'::jsonb
                                                                       || jsonb_build_object('shpshl', 4)));
select refused(format('select save(%L, %L, %L)', '323', jsonb_build_object('hw', :'hall'),
                      jsonb_build_array(:'counted'::jsonb - 'pdbz')), '1', '还没有填写实盘数量');
select after('loss, surplus, count');
select expect('in the hall', (select hwshl || ' ' || hwje from hwsp where spid = :'goods' and hw = :'hall'),
              '30.00 300.00');
-- The difference comes of rounded prices; the new price holds.
select jsonb_build_object('spid', :'goods', 'shl', 30, 'ychbdj', 10, 'nchbdj', 8, 'je', 59.96, 'hw',
                          :'hall') as valued \gset
select refused(format('select save(%L, %L, %L)', '330', jsonb_build_object('hw', :'hall'),
                      jsonb_build_array(:'valued'::jsonb || jsonb_build_object('nchbdj', 10))), '1', '成本价相同');
select refused(format('select save(%L, %L, %L)', '330', jsonb_build_object('hw', :'hall'),
                      jsonb_build_array(:'valued'::jsonb, :'valued'::jsonb)), '1', '多行');
select save('330', jsonb_build_object('hw', :'hall'), jsonb_build_array(:'valued'::jsonb));
select refused(format('select save(%L, %L, %L)', '330', jsonb_build_object('hw', :'hall'),
                      jsonb_build_array(:'valued'::jsonb)), '3', '成本价已经变动');
select after('cost adjustment');
select expect('new cost', (select chbdj from hwsp where spid = :'goods' and hw = :'hall'), 8.00000);
select save('352', jsonb_build_object('hw', :'hall', 'duifbsh', 'DF1'),
            jsonb_build_array(jsonb_build_object('spid', :'herb', 'diaorsl', 4, 'diaorje', 8, 'hw',
                                                 :'hall'))) as moved_in \gset
select expect('where it came from', (select dwbh from cwk where djbh = :'moved_in'), 'DF1');
select save('354', jsonb_build_object('hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'herb', 'diaocsl', 14, 'diaocje', 30, 'hw', :'hall')));
select save('130', jsonb_build_object('hw', :'hall', 'dwbh', 'DWI00010000'),
            jsonb_build_array(jsonb_build_object('spid', :'herb', 'shl', 7, 'hshj', 3, 'hw', :'hall'))) as opening \gset
select red_reverse(:'opening');
select after('counterparts, opening stock');

-- Between stores: out at cost, in at the value sent.
select save('420', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 7, 'dj', 1, 'je', 7, 'hw',
                                                 :'hall'))) as sent \gset
select save('421', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid, 'hw', :'store')) from ywmxk l where djbh = :'sent')) as checked \gset
select save('422', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)) from jxdjmx l where djbh = :'checked'));
select after('delivery');
select expect('sent = received', (select kcje from spkfjc where spid = :'goods'), 360.00);
-- What arrives broken comes in beside the goods for sale, as long as that is the verdict.
select save('420', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 2, 'hw', :'hall'))) as sent \gset
select to_jsonb(l)
       || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid, 'hw', :'store', 'gsp_check',
                             '不合格') as broken from ywmxk l where djbh = :'sent' \gset
select save('421', jsonb_build_object('dwbh', :'customer', 'hw', :'store'),
            jsonb_build_array(:'broken'::jsonb)) as checked \gset
select expect('set aside', (select hw from jxdjmx where djbh = :'checked'), 'HWI00001001');
select save('421', jsonb_build_object('dwbh', :'customer', 'hw', :'store'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('gsp_check', '合格')) from jxdjmx l where djbh = :'checked'), :'checked');
select expect('good after all', (select hw from jxdjmx where djbh = :'checked'), :'store');
select save('422', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)) from jxdjmx l where djbh = :'checked'));
select after('delivery set aside');
-- So does what a customer brings back broken; he no longer owes it.
select save('222', jsonb_build_object('dwbh', :'customer', 'hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 10, 'hw', :'hall', 'gsp_check',
                                                 '不合格'))) as checked \gset
select yshye as owed from mchk where dwbh = :'customer' \gset
select save('223', jsonb_build_object('dwbh', :'customer', 'hw', :'hall'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid, 'shl', abs(shl), 'je', abs(je), 'hsje', abs(hsje))) from jxdjmx l where djbh = :'checked')) as back \gset
select expect('broken goods back', (select hw || (:owed - yshye) from ywmxk, mchk m where djbh = :'back' and m.dwbh = :'customer'), 'HWI0000100110.00');
select after('return set aside');

select jsfsid as book, bqye as money from zhbuzl where jsfsbh = '102' \gset

-- A saved document is changed, until something has been taken from it.
select save('212', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 2, 'hshj', 20, 'hw', :'hall'))) as slip \gset
select save('212', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 20, 'hw', :'hall')), :'slip');
select expect('changed', (select string_agg(shl::text, ',') from jxdjmx where djbh = :'slip'), '3');
select save('220', jsonb_build_object('dwbh', :'customer', 'isjs', '是', 'jsfsid', :'book', 'sjsz', 40),
            jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 20, 'hw', :'hall', 'xgdjbh', :'slip', 'recnum',
                       1))) as paid \gset
select after('sale paid at once in part');
select expect('money', (select bqye - :money from zhbuzl where jsfsbh = '102'), 40.00);
select refused(format($c$select save('212', '{"dwbh": "%s"}', '[{"spid": "%s", "shl": 1, "hshj": 1, "hw": "%s"}]',
                                     '%s')$c$, :'customer', :'goods', :'hall', :'slip'), '3', '不能修改');
update zhbuzl set iskzf = '否' where jsfsbh = '102';       -- the money goes back there all the same
select red_reverse(:'paid');
update zhbuzl set iskzf = '是' where jsfsbh = '102';
select after('part-paid sale reversed');
select expect('money given back', (select bqye - :money from zhbuzl where jsfsbh = '102'), 0.00);
select expect('nothing owed or open',
              (select sum(hsje - yisfje) || string_agg(distinct jieqing, '') from mxysyf where djbh = :'paid'), '0.00是');
select refused(format('select save(%L, %L, %L)', '221', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 20, 'hw', :'hall', 'xgdjbh', :'paid', 'recnum', 1))), '3',
    '只剩 0');
select expect('slip open again', (select is_zx from jxdjhz where djbh = :'slip'), '否');

-- A branch asks, the shop ships what it has: earliest expiry first, and the request is done.
select save('410', jsonb_build_object('to_fdmch', '总店', 'dwbh', :'customer', 'yitiqu', '否', 'is_zx', '否'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 8))) as request \gset
insert into tmp_dj_mast (gzid, fieldname, fieldvalue) values ('PC', 'djbh', 'MCB草稿');
select SPBill_AutoApportion_pihao(:'request', 'PC1', '420', 'MCB', 'PC');
select expect('batches proposed',
              (select sum(shl) || ' ' || min(recnum) || ' ' || bool_and(GuidPiCi <> '' and je > 0) from tmp_dj_MCB420 where gzid = 'PC'), '8 1 true');
select save('420', jsonb_build_object('dwbh', :'customer', 'bhdjbh', :'request'),
            (select jsonb_agg(to_jsonb(l) - 'gzid') from tmp_dj_MCB420 l where gzid = 'PC'));
select after('request shipped');
select expect('request done',
              (select yitiqu || h.is_zx || m.is_zx from rec_ftphhz h join SmartPleaseGoodsMaster m using (djbh)), '是是是');
select refused(format('select SPBill_AutoApportion_pihao(%L, %L, %L, %L, %L)', :'request', 'PC1', '420', 'MCB', 'PC'),
               '3', '已全部提取');
select save('410', jsonb_build_object('to_fdmch', '总店', 'dwbh', :'customer', 'yitiqu', '否', 'is_zx', '否'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 5))) as request \gset
select save('420', jsonb_build_object('dwbh', :'customer', 'bhdjbh', :'request'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 2, 'hw', :'hall', 'xgdjbh', :'request',
                                                 'recnum', 1)));
select expect('the rest can be found', (select yitiqu || is_zx from rec_ftphhz where djbh = :'request'), '是否');
select SPBill_AutoApportion_pihao(:'request', 'PC1', '420', 'MCB', 'PC');
select expect('beside the other request', (select sum(shl) from tmp_dj_MCB420 where gzid = 'PC'), 11.00);

-- What the form asks while a line is typed, and before it saves.
select GuidPiCi as batch, shl as held, pihao from Store_pihao_pici where spid = :'goods' and hw = :'hall' and shl > 0
order by shl limit 1 \gset
select expect('too much',
              (select code from SPBill_Verify_BillField('220', 'shl', 'shl', spid => :'goods', hw => :'hall', GuidPiCi => :'batch', shl => :held + 1)), 1);
select expect('just enough',
              (select code from SPBill_Verify_BillField('220', 'shl', 'shl', spid => :'goods', hw => :'hall', GuidPiCi => :'batch', shl => :held)), 2);
select expect('out of scope',
              (select count(*) from mchk where not in_scope((select g from spkfk g where spid = :'goods'), mchk)) > 0, true);
update mchk set yyzzyxq = '2020-01-01' where dwbh = :'customer';
select expect('another expiry for one batch number: ' || month,
              SPBill_Verify_GSP_ShangPin('120', '', spid => b.spid, pihao => b.pihao, sxrq => month) like said, true)
from (select * from Store_pihao_pici where sxrq > '2028' and pihao <> '' order by GuidPiCi limit 1) b,
     lateral (values (b.sxrq, 'OK'), ('2050-01', '%请核对包装'), (day_in(60), '%近效期%请核对包装')) c(month, said);
select expect('a price far from the last one: ' || price,
              SPBill_Verify_GSP_ShangPin('120', '', spid => :'goods', hshj => price) like '%相差五倍%', said)
from spkfjc f, lateral (values (f.zhjj * 10, true), (f.zhjj, false), (f.zhjj / 10, true), (0, false)) c(price, said)
where f.spid = :'goods';
update Store_pihao_pici set dangqzht = '锁定' where GuidPiCi = :'batch';
select expect('more of a held batch', SPBill_Verify_GSP_ShangPin('120', '', spid => :'goods', pihao => :'pihao')
                                      like '%“锁定”，入库以后也不能销售%', true);
update Store_pihao_pici set dangqzht = '合格' where GuidPiCi = :'batch';
insert into tmp_dj_mast (gzid, fieldname, fieldvalue)
select 'BF', * from (values ('spid', :'goods'), ('guidpici', :'batch'), ('shl', '99999')) h(name, value);
select refused('select SPBill_Verify_Save(''BF'', ''620'', ''GBF'')', '3', '请减少数量');
select expect('expired licence', (select holdup from SPBill_Verify_GSP_DanWei('220', '', 'dwbh', :'customer') limit 1),
              1);
insert into dj_gzrec (gzid) values ('PD');
insert into tmp_dj_mast (gzid, fieldname, fieldvalue) values ('PD', 'dwbh', :'customer');
select insert_row('tmp_dj_XSA220',
                  jsonb_build_object('gzid', 'PD', 'dj_sn', 1, 'spid', :'goods', 'hw', :'hall', 'shl', 1));
select refused('select SPBill_Verify_Save(''PD'', ''220'', ''XSA'')', '6', '已经过期');
update mchk set yyzzyxq = '' where dwbh = :'customer';
select refused('select SPBill_Verify_Save(''PD'', ''220'', ''XSA'')', '6',
               '不在单位');     -- lines that were pulled in, too
update mchk set businessscope = (select businessscope from spkfk where spid = :'goods') where dwbh = :'customer';
select expect('may be saved', (select strresult from SPBill_Verify_Save('PD', '220', 'XSA')), 'OK');

-- The same document handed in twice is posted once.
insert into tmp_dj_mast (gzid, fieldname, fieldvalue) values ('PD', 'djbh', 'XSA99999999');
select expect('posted', (select djbh_saved from SPBill_Tally('PD', '220')), '');
select expect('an earlier try was stored', (select djbh_saved from SPBill_Tally('PD', '220')), 'XSA99999999');
select expect('ledger rows', (select count(*) from splsk where djbh = 'XSA99999999'), 1::bigint);

-- Points by hand, and an approval that passes from desk to desk.
select CardID as card, jifen from Base_Info_Card order by CardCode limit 1 \gset
select save('888', jsonb_build_object('cardid', :'card'), '[{"jifenzj": 30}, {"jifenzj": -10}]');
select expect('points', (select jifen - :jifen from Base_Info_Card where CardID = :'card'), 20.00);
select save('600', '{"dwmch": "新供应商", "enterprisetype": "是"}', '[]') as firm \gset
select expect('kind of firm', (select EnterpriseType from GSP_ShouYingQiYe_DengJi where djbh = :'firm'), '生产企业');
select save('602', jsonb_build_object('dwmch', '新供应商', 'pulled', :'firm'), '[]') as opinion \gset
select expect('registered', (select is_zx from GSP_ShouYingQiYe_DengJi where djbh = :'firm'), '是');
select refused(format('select save(%L, %L, %L, %L)', '600', '{}', '[]', :'firm'), '3',
               :'opinion' || '（首营企业业务审核）提取，不能修改');

-- Nobody is advised to take back what can't be.
select save('351', jsonb_build_object('duifbsh', 'L1'),
            jsonb_build_array(jsonb_build_object('spid', :'herb', 'diaorsl', 2, 'diaordj', 1, 'hw',
                                                 :'hall'))) as asked \gset
select save('352', jsonb_build_object('hw', :'hall'), jsonb_build_array(jsonb_build_object(
    'spid', :'herb', 'diaorsl', 2, 'diaordj', 1, 'diaorje', 2, 'hw', :'hall', 'xgdjbh', :'asked', 'recnum', 1)));
select refused(format('select delete_document(%L)', :'asked'), '3', '相反的单据');

-- More than the customer may owe, but not when it is paid at once.
update mchk set xsxde = 1000 where dwbh = :'customer';
select refused(format($c$select save('220', '{"dwbh": "%s"}', '[{"spid": "%s", "shl": 10, "hshj": 90, "hw": "%s"}]')$c$,
                      :'customer', :'goods', :'hall'), '6', '信用额度');

-- Nor below the lowest price of the place: as an order already, and when it is typed.
update hwsp set zdshj = 12 where spid = :'goods';
select refused(format($c$select save('%s', '{"dwbh": "%s"}',
                                     '[{"spid": "%s", "shl": 1, "hshj": 11.99, "hw": "%s"}]')$c$, type, :'customer',
                                     :'goods', :'hall'), '6', '最低售价是 12 元')
from unnest(array['210', '220']) type;
select expect('a price typed',
              (select code from SPBill_Verify_BillField('220', 'hshj', '', spid => :'goods', hw => :'hall', shl => 1, hshj => price)), wanted)
from (values (11.99, 1), (12, 2)) c(price, wanted);
update hwsp set zdshj = 0 where spid = :'goods';
select save('220', jsonb_build_object('dwbh', :'customer', 'isjs', '是', 'jsfsid', :'book', 'sjsz', 900),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 10, 'hshj', 90, 'hw', :'hall')));
-- What a supplier reports as sent is what has come of the order that is on the paper: at its price, each batch for itself.
-- A batch that somebody has counted stays as it was counted.
update spkfk set drug_ent_base_info_id = 'D1' where spid = :'goods';
update mchk set ref_ent_id = 'SENDER' where dwbh = :'supplier';
select save('110', jsonb_build_object('dwbh', :'supplier'), jsonb_build_array(
    jsonb_build_object('spid', :'goods', 'shl', 10, 'hshj', 9.99))) as ordered \gset
insert into tmp_dj_mast (gzid, fieldname, fieldvalue) values ('SENT', 'djbh', 'JHH草稿');
insert into tmp_dj_JHH111 (gzid, dj_sn, spid, shl, ddshl, hshj, hsje, shlv, xgdjbh, xgRowGuid)
select 'SENT', 1, spid, shl, shl, hshj, hsje, 13, djbh, RowGuid from jxddmx where djbh = :'ordered';
insert into tmp_dj_JHH111 (gzid, dj_sn, spid, shl, hsje, pihao) values ('SENT', 2, :'goods', 1, 5, 'S3');
insert into msfx_temp_lsyd_listupout_detail (RowGuid, clientid, bill_code, drug_ent_base_info_id, produce_batch_no, least_pkg_amount, code)
values ('1', 'PC', 'BILL', 'D1', 'S1', '4', 'T1,'), ('2', 'PC', 'BILL', 'D1', 'S2', '3', 'T2,'),
       ('3', 'PC', 'BILL', 'D1', 'S3', '2', 'T3,');
select SPCStore_pici('BILL', 'SENT', '111', 'JHH', 'PC', from_ref_user_id => 'SENDER');
select expect('come of the order',
              (select string_agg(concat_ws(' ', pihao, shl, ddshl, hsje, msfx_TraceCode, xgdjbh), ', ' order by pihao = '', pihao)
               from tmp_dj_JHH111 where gzid = 'SENT'),
              format('S1 4.00 4.00 39.96 T1 %1$s, S2 3.00 3.00 29.97 T2 %1$s, S3 1 0 5 T3 ,  3.00 3.00 29.97  %1$s', :'ordered'));
\o
select * from faults;
