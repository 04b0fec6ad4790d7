-- What a batch has left is one number wherever it is asked for, also while bills and refunds wait for the day's closing.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
update S_ConfigList set ChildItemInputValue = '否' where ChildItemName = '允许零售负库存';

create function left_of(code text) returns text
language sql as $$
    with goods as (select g.*, p.hw, h.huowname from spkfk g join Store_pihao_pici p using (spid)
                   join huoweizl h using (hw)
                   where g.spbh = code order by p.shl desc limit 1)
    select concat_ws(' ',
        (select sum(b.shl) from goods, usable_batches('till', spid) b),
        (select sum(b.批次数量) from goods, SPRetail_SelectInfo('pihao', '', spid, fdbs => 'WWW') b),
        (select coalesce(sum(o.kcshl), 0.00) from offers(code) o),
        (select sum(s.zhmshl) from goods, stock_to_count(hw) s where s.spid = goods.spid),
        (select sum(s.zhmshl) from goods, stock_by_batch(huowname, '', code, '', '') s),
        (select max(n)::numeric(14, 2) from goods, generate_series(0, 100) n, stock_verdict('till', spid, hw, '', '', n) v where v.code <> 1),
        (select g.CurrentState from SPRetail_SelectInfo('spbh', code, fdbs => 'WWW') g));
$$;
create function on_shelf(what text, pieces numeric, state text default '合格') returns void
language sql as $$
    select expect(what, left_of('T1'), concat_ws(' ', pieces, pieces, pieces, pieces, pieces, pieces, state)) $$;
create function sell(pieces numeric) returns text
language plpgsql as $$
declare
    bill constant text := open_bill();
begin
    perform scan(bill, 'T1', pieces), pay(bill, at_once => false);
    return (select xiaoph from pos_mast where lshh = bill);
end $$;
create function bring_back(slip text, pieces numeric) returns void
language plpgsql as $$
declare
    refund text;
begin
    perform post_bill(m.lshh) from pos_mast m where m.xiaoph = slip;
    delete from temp_posRefundmxls;
    insert into temp_posRefundmxls select r.*
    from SBP_ls_pos_RefundSelect(to_char(current_date, 'yyyy-mm-dd'), '小票号', right(slip, 5), 'WWW') r;
    update temp_posRefundmxls set clientid = 'PC1', shl = pieces;
    refund := (select lshh_new from SBP_ls_pos_RefundTally('PC1', slip, 'LSA', 'ZYI00000009', '早班', 'WWW'));
    perform pay(refund, at_once => false);
end $$;

insert into spkfk (spid, spbh, spmch, dw, lshj, hshjj, shlv, jingd, gsp_yshshx)
values ('SPT1', 'T1', '试品', '片', 10, 5, 13, '经销', '普通药品'),
       ('SPT2', 'T2', '试品整盒', '盒', 90, 45, 13, '经销', '普通药品');
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPT1", "shl": 9, "hshj": 5, "hw": "HWI00000001", "pihao": "P1"}]');
select on_shelf('received', 9.00);

-- A place becomes one for rejected goods, beside the one that every shop has.
update huoweizl set hwlx = '不合格品区' where hw = 'HWI00000001';
select expect('rejected', left_of('T1'), '9.00 0.00 9.00 9.00 0.00 没有可以销售的批号：不合格品');
select refused('select sell(1)', '5', '在不合格品区');
select expect('still its place', place_of('不合格品区'), 'HWI00001001');
select refused($$update huoweizl set hwlx = '' where hw = 'HWI00001001'$$, '6', '不能修改');
update huoweizl set hwlx = '陈列区' where hw = 'HWI00000001';
select on_shelf('good again', 9.00);

select sell(4) as four \gset
select on_shelf('four sold', 5.00);
select bring_back(:'four', 1);
select on_shelf('one of them back', 6.00);
select sell(6) as six \gset
select on_shelf('all sold', 0.00);
select refused('select sell(1)', '5', '可用 0片');
select bring_back(:'six', 1);
select on_shelf('the last one back', 1.00);
select sell(1);
select SBP_ls_rq('***', 'WWW');
select on_shelf('the day closed', 0.00), after('the day closed');
update Store_pihao_pici set dangqzht = '召回' where pihao = 'P1';
select expect('recalled, and one more turns up', (select b.state from till_batches('SPT1') b), '召回');
update Store_pihao_pici set (sxrq, dangqzht) = ('2001-01', '合格') where pihao = 'P1';
select expect('what has expired and is gone bars nothing', (select b.state from till_batches('SPT1') b), '合格');

-- Packs count as units when they can be opened.
update gsetup set shurz = '是' where shezmc = '启用商品自动拆零';
update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用商品自动拆零';
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) values ('SPT2', 'SPT1', 10);
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPT2", "shl": 2, "hshj": 45, "hw": "HWI00000001", "pihao": "P2"},
    {"spid": "SPT2", "shl": 3, "hshj": 45, "hw": "HWI00000001", "pihao": "P3", "sxrq": "2001-01"}, {"spid": "SPT2",
    "shl": 4, "hshj": 45, "hw": "HWI00000001", "pihao": "P4"}]');
update Store_pihao_pici set dangqzht = '锁定' where pihao = 'P4';
select expect('units in packs',
              (select string_agg(v.code || '', '' order by n) from unnest(array[20, 21]) n, stock_verdict('till', 'SPT1', '', '', '', n) v), '21');
select open_bill() as bill \gset
select scan(:'bill', 'T2', 1), pay(:'bill', at_once => false);
select expect('less the pack that was sold',
              (select string_agg(v.code || '', '' order by n) from unnest(array[10, 11]) n, stock_verdict('till', 'SPT1', '', '', '', n) v), '21');
select open_bill() as bill \gset
select scan(:'bill', 'T1', 1);
update Store_pihao_pici set dangqzht = '锁定' where pihao = 'P2';
select refused(format('select pay(%L)', :'bill'), '6', '没有可以销售的批号：已过期、锁定');
-- Boxes of one delivery lie in the store and in the hall: customers take those in the hall.
insert into spkfk (spid, spbh, spmch, dw, jingd, shlv, hshjj)
select 'SPK' || n, 'K' || n, '试品' || n, '盒', '经销', 13, 5 from generate_series(1, 6) n;
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000002"}', jsonb_agg(jsonb_build_object(
    'spid', 'SPK' || n, 'shl', 10, 'hshj', 5, 'hw', 'HWI00000002', 'pihao', 'K'))) from generate_series(1, 6) n;
select save('314', '{"dchw": "HWI00000002", "drhw": "HWI00000001"}', jsonb_agg(jsonb_build_object(
    'spid', 'SPK' || n, 'shl', 4, 'dbdj', 5, 'dbje', 20))) from generate_series(1, 6) n;
select after('carried into the hall');
select expect('sold from the hall', (select string_agg(distinct b.hw, ' ') from generate_series(1, 6) n
                                     cross join lateral (select * from till_batches('SPK' || n) limit 1) b), 'HWI00000001');

-- What comes back, waits to be inspected or to be delivered isn't for sale, though it expires first. Its papers reach it.
insert into spkfk (spid, spbh, spmch, dw, jingd, shlv, hshjj, lshj) values ('SPA', 'A1', '试品', '盒', '经销', 13, 5, 10);
select min(dwbh) filter (where danwbh like '01%') as supplier, min(dwbh) filter (where danwbh like '02%') as customer
from mchk \gset
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', 'HWI00000001'), jsonb_agg(jsonb_build_object(
    'spid', 'SPA', 'shl', 5, 'hshj', 5, 'hw', h.hw, 'pihao', h.hwlx,
    'sxrq', case when h.hwlx in ('陈列区', '合格品区') then '2041-01' else '2040-01' end)))
from huoweizl h where h.hw between 'HWI00000001' and 'HWI00000009' and h.hw not between 'HWI00000003' and 'HWI00000006';
create function from_place(type text, partner text, kind text) returns text
language sql as $$
    select save(type, jsonb_build_object('dwbh', partner, 'dchw', b.hw, 'drhw', 'HWI00000001'), jsonb_build_array(
        jsonb_build_object('spid', 'SPA', 'shl', 1, 'hshj', 5, 'hw', b.hw, 'guidpici', b.GuidPiCi, 'pihao', b.pihao)))
    from Store_pihao_pici b where b.spid = 'SPA' and b.pihao = kind $$;
select expect('sold from', (select string_agg(b.pihao, ' ') from till_batches('SPA') b), '陈列区 合格品区');
select expect('delivered from', (select string_agg(distinct b.pihao, ' ' order by b.pihao) from pick_batches('sale', 'SPA', '', 9) p
                                 join Store_pihao_pici b on b.GuidPiCi = p.batch), '合格品区 陈列区');
select expect('offered first', (select string_agg(b.pihao, ' ' order by b.pihao) from offers('A1') with ordinality o(batch, shl, cost, place)
                                join Store_pihao_pici b on b.GuidPiCi = o.batch where o.place <= 3), '发货区 合格品区 陈列区');
select refused(format('select from_place(''220'', %L, %L)', :'customer', kind), '6', '在' || kind)
from unnest(array['退货区', '待验区']) kind;
select from_place('220', :'customer', '发货区'), from_place('123', :'supplier', '退货区'), from_place('314', '', '待验区');
select expect('left', (select string_agg(b.pihao || ' ' || trim_scale(b.shl), ', ' order by b.pihao, b.shl)
                       from Store_pihao_pici b where b.spid = 'SPA'),
              '发货区 4, 合格品区 5, 待验区 1, 待验区 4, 退货区 4, 陈列区 5'), after('from places where nothing is sold');

-- What somebody has judged is sold again only when one who judges goods has signed, whichever way it goes.
create function carried(source text, target text, released text default '') returns text
language sql as $$
    select save('314', jsonb_build_object('dchw', 'HWI0000' || source, 'drhw', 'HWI0000' || target, 'released', released),
                '[{"spid": "SPA", "shl": 1, "dbdj": 5, "dbje": 5}]') $$;
select carried('0008', '1001'), carried('1001', '0008'), carried('0008', '1001');
select refused(format('select carried(%L, %L)', way.source, way.target), '8', '质量管理人员授权')
from (values ('0008', '0001'), ('1001', '0001'), ('1001', '0007'), ('1001', '0009')) way(source, target);
select carried('1001', '0001', '恢复销售要由质量管理人员授权：商品“A1 试品”批号 退货区，1盒，从不合格品区到营业大厅');
select save('222', jsonb_build_object('dwbh', :'customer', 'hw', 'HWI00000001'), jsonb_build_array(jsonb_build_object(
    'spid', 'SPA', 'shl', 1, 'hshj', 5, 'hw', 'HWI00000001', 'pihao', '陈列区', 'gsp_check', '不合格', 'jshyy', '破损'))) as failed \gset
create function brought_back(inspection text, place jsonb default '{}') returns text
language sql as $$
    select save('223', jsonb_build_object('dwbh', h.dwbh), jsonb_build_array(
        to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid) || place))
    from jxdjmx l join jxdjhz h using (djbh) where djbh = inspection $$;
select refused(format('select brought_back(%L, %L)', :'failed', '{"hw": "HWI00000001"}'), '8', '质量管理人员授权');
select brought_back(:'failed') as rejected \gset
select expect('rejected', (select hw from ywmxk where djbh = :'rejected'), 'HWI00001001'),
       after('what was judged');

-- Boxes are carried away while their papers are written: the next paper takes them where they stand ready by now.
insert into spkfk (spid, spbh, spmch, dw, jingd, shlv, hshjj, lshj) values ('SPF', 'F1', '试品', '盒', '经销', 13, 5, 10);
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', 'HWI00000001'), '[{"spid": "SPF", "shl": 50, "hshj": 5, "hw": "HWI00000001", "pihao": "F"}]');
create function paper(type text, partner text, pieces numeric, source text default null) returns text
language sql as $$
    select save(type, jsonb_build_object('dwbh', partner), jsonb_build_array(jsonb_strip_nulls(jsonb_build_object(
        'spid', 'SPF', 'shl', pieces, 'hshj', 5, 'hw', hw, 'guidpici', GuidPiCi, 'xgdjbh', source, 'recnum', 1))))
    from Store_pihao_pici where spid = 'SPF' and GuidPiCi = pici_from $$;
create function carry(pieces numeric, target text) returns text
language sql as $$
    select save('314', jsonb_build_object('dchw', 'HWI00000001', 'drhw', target),
                jsonb_build_array(jsonb_build_object('spid', 'SPF', 'shl', pieces, 'dbdj', 5, 'dbje', 5 * pieces))) $$;
create function stock() returns text
language sql as $$
    select string_agg(right(hw, 1) || ': ' || trim_scale(hwshl), ', ' order by hw) from hwsp where spid = 'SPF' $$;
select paper('212', :'customer', 8) as ordered \gset
select carry(5, 'HWI00000009');
select paper('220', :'customer', 8, :'ordered');
select expect('five stood ready, three came from the shelf', stock(), '1: 42, 9: 0'), after('delivered');
select paper('121', :'supplier', 20) as claimed \gset
select carry(2, 'HWI00000008');
select paper('122', :'supplier', 20, :'claimed') as checked \gset
select open_bill() as bill \gset
select scan(:'bill', 'F1', 1);
select refused(format('select paper(''123'', %L, 41)', :'supplier'), '5', '还在货位“退货区”2盒');
select carry(40, 'HWI00000008');
select refused(format('select pay(%L)', :'bill'), '6', '没有可以销售的批号：在退货区');
select save('123', jsonb_build_object('dwbh', :'supplier'), (
    select jsonb_agg(jsonb_build_object('spid', spid, 'shl', shl, 'hshj', 5, 'hw', hw, 'guidpici', GuidPiCi, 'xgdjbh', djbh, 'recnum', dj_sn))
    from jxdjmx where djbh = :'checked'));
select expect('sent back from where they were carried', stock(), '1: 0, 8: 22, 9: 0'), after('sent back');
\o
select * from faults;
