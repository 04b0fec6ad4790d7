-- A batch keeps its number, dates, state and supplier, whatever is corrected and wherever its goods go.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null
select min(dwbh) as customer from mchk where danwbh like '02%' \gset
insert into spkfk (spid, spbh, spmch, dw, lshj, hshjj, shlv, jingd, gsp_yshshx)
values ('SPB', 'B', '试品', '盒', 10, 5, 13, '经销', '普通药品');
create function receive(pieces numeric, pihao text, sxrq text) returns text
language sql as $$
    select save('120',
                jsonb_build_object('dwbh', (select min(dwbh) from mchk where danwbh like '01%'), 'hw', 'HWI00000001'),
                jsonb_build_array(jsonb_build_object('spid', 'SPB', 'shl', pieces, 'hshj', 5, 'hw', 'HWI00000001',
                                                     'pihao', pihao, 'sxrq', sxrq)));
$$;
create function batches() returns text
language sql as $$
    select string_agg(concat_ws(' ', pihao, trim_scale(shl), sxrq, nullif(dangqzht, '合格'), m.dwmch), ', '
                      order by b.pihao, b.rq, b.sxrq, shl)
    from Store_pihao_pici b
    left join (select dwbh, case when danwbh like '02%' then 'customer' end as dwmch
               from mchk) m on m.dwbh = b.pici_dwID
    where b.spid = 'SPB';
$$;

select receive(10, 'A', '2040-01'), receive(5, 'B', '2041-01'), receive(2, 'C', '2042-01');
update Store_pihao_pici set dangqzht = '质量可疑' where spid = 'SPB' and pihao = 'A';
insert into sphwph (hw, spid, pihao, sxrq, baozhiqi, shl, dangqzht) values ('HWI00000001', 'SPB', 'A', '', '', 0, '合格');
select expect('a number typed again', batches(), 'A 10 2040-01 质量可疑, B 5 2041-01, C 2 2042-01');
update sphwph set pihao = 'B' where spid = 'SPB' and pihao = 'C';
select expect('boxes that got the number of others', batches(), 'A 10 2040-01 质量可疑, B 2 2041-01, B 5 2041-01');
update sphwph set shl = 1, sxrq = '2041-02' where spid = 'SPB' and pihao = 'B';
update sphwph set shl = 16 where spid = 'SPB' and pihao = 'A';
select expect('one left of two deliveries', batches(), 'A 16 2040-01 质量可疑, B 0 2041-02, B 1 2041-02'),
       after('batches corrected');
update Store_pihao_pici set dangqzht = '合格' where spid = 'SPB';

-- Sold out, cleared away, and brought back.
select open_bill() as bill \gset
select scan(:'bill', 'B', 16), pay(:'bill');
select save('220', jsonb_build_object('dwbh', :'customer'),
            '[{"spid": "SPB", "shl": 1, "hshj": 20, "hw": "HWI00000001"}]') as sale \gset
delete from sphwph where spid = 'SPB' and shl = 0;
select expect('cleared away', batches(), null);
insert into temp_posRefundmxls select r.*
from SBP_ls_pos_RefundSelect(to_char(current_date, 'yyyy-mm-dd'), '小票号', (select right(xiaoph, 5) from retmast),
                             'WWW') r;
update temp_posRefundmxls set clientid = 'PC1', shl = 3;
select pay((SBP_ls_pos_RefundTally('PC1', (select xiaoph from retmast), 'LSA', 'ZYI00000009', '早班', 'WWW')).lshh_new),
       red_reverse(:'sale');
select expect('brought back', batches(), 'A 3 2040-01, B 1 2041-02'), after('brought back');
select save('223', jsonb_build_object('dwbh', :'customer'),
            '[{"spid": "SPB", "shl": 2, "hshj": 20, "hw": "HWI00000001", "pihao": "D", "sxrq": "2043-01"}]');
select expect('sold before there was a program', batches(), 'A 3 2040-01, B 1 2041-02, D 2 2043-01'), after('returned');

-- Boxes of one number are alike, wherever they lie and whenever they come, and so is what came out of them.
insert into spkfk (spid, spbh, spmch, dw, jingd) values ('SPU', 'U', '试品', '片', '经销');
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) values ('SPB', 'SPU', 10);
select split_pack('SPB', 1);
select save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000003"}',
            '[{"spid": "SPB", "shl": 2, "dbdj": 5, "dbje": 10, "pihao": "A"}]');
update Store_pihao_pici set dangqzht = '质量可疑' where spid = 'SPU';
select receive(1, 'A', '2040-01');
select expect('held everywhere', (select string_agg(distinct pihao, ' ') from till_batches('SPB')), 'B D'),
       expect('no pack is opened for more units', units_in_packs('SPU'), 30.00),
       expect('but not for those who take it away',
              (select sum(shl) from usable_batches('back', 'SPB') where pihao = 'A'), 3.00);
update Store_pihao_pici set dangqzht = '合格' where (spid, hw, pihao) = ('SPB', 'HWI00000001', 'A');
select expect('free again', (select string_agg(distinct pihao, ' ') from till_batches('SPB')), 'A B D'),
       expect('its units, too', (select string_agg(state, ' ') from batches_left where spid = 'SPU'), '合格');
select receive(1, 'F', '2040-01') as recalled \gset
update Store_pihao_pici set dangqzht = '召回' where (spid, pihao) = ('SPB', 'F');
select red_reverse(:'recalled');
select drop_empty_batches('营业大厅'), receive(1, 'F', '2040-01');
select expect('a recalled number comes again', (select string_agg(distinct pihao, ' ') from till_batches('SPB')), 'A B D');

-- So is what somebody finds unfit, until the last one who has found so takes it back, whatever its number is by then.
insert into GSP_bhgyp_shenpi (djbh, spid, pihao, GuidPiCi)
select 'GBF1', spid, pihao, GuidPiCi from Store_pihao_pici where (spid, hw, pihao) = ('SPB', 'HWI00000003', 'A');
update sphwph set pihao = 'G' where (spid, pihao) in (('SPB', 'A'), ('SPU', 'A'));
insert into GSP_bhgyp_shenpi (djbh, spid, pihao, GuidPiCi)
select 'GBF2', spid, pihao, GuidPiCi from Store_pihao_pici where spid = 'SPU';
delete from GSP_bhgyp_shenpi where djbh = 'GBF1';
select expect('unfit', (select string_agg(distinct pihao, ' ') from till_batches('SPB')), 'B D');
delete from GSP_bhgyp_shenpi where spid = 'SPU';
select expect('fit after all', (select string_agg(distinct pihao, ' ') from till_batches('SPB')), 'B D G');

-- A receipt is taken back although its boxes have been put on two shelves since, but not what was sold of them.
create function shelve(pieces numeric, place text) returns text
language sql as $$
    select save('314', jsonb_build_object('dchw', 'HWI00000001', 'drhw', place), jsonb_build_array(jsonb_build_object(
        'spid', 'SPB', 'shl', pieces, 'dbdj', 5, 'dbje', 5 * pieces, 'pihao', 'E'))) $$;
select receive(10, 'E', '2039-01') as wrong \gset
select shelve(6, 'HWI00000003'), shelve(4, 'HWI00000004');
delete from sphwph where spid = 'SPB' and pihao = 'E' and shl = 0;
select red_reverse(:'wrong');
select after('taken back from the shelves');
select expect('none is left', (select sum(shl) from batches_left where spid = 'SPB' and pihao = 'E'), 0.00);
select receive(10, 'E', '2039-01') as sold \gset
select shelve(6, 'HWI00000003');
select save('220', jsonb_build_object('dwbh', :'customer'),
            '[{"spid": "SPB", "shl": 1, "hshj": 20, "hw": "HWI00000003", "pihao": "E"}]');
select refused(format('select red_reverse(%L)', :'sold'), '5', '先退回或冲红已经出库的');
select save('323', '{"hw": "HWI00000004"}', '[{"spid": "SPB", "shpshl": 1, "pdbz": "是", "hw": "HWI00000004", "pihao": "E"}]');
select expect('found elsewhere, and as old', (select sxrq from Store_pihao_pici where hw = 'HWI00000004' and shl = 1 and pihao = 'E'), '2039-01');

-- What is printed on boxes is corrected on all that came with them: on other shelves, in opened packs, on the way back.
select receive(10, 'MM01', '2038-01') as receipt \gset
select save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000003"}',
            '[{"spid": "SPB", "shl": 4, "dbdj": 5, "dbje": 20, "pihao": "MM01"}]');
update Store_pihao_pici set dangqzht = '召回' where spid = 'SPB' and pihao <> 'MM01';
select open_bill() as bill \gset
select scan(:'bill', 'B', 1);
select split_pack('SPB', 1);
delete from sphwph where spid = 'SPB' and shl = 0;
insert into S_InfoFileLibrary (RowGuid, ObjectID, InfoFileName) values ('report', 'SPB&MM01', 'report.pdf');
update sphwph set pihao = 'MM02' where (spid, hw, pihao) = ('SPB', 'HWI00000001', 'MM01');
update Store_pihao_pici set sxrq = '2037-01' where (spid, hw, pihao) = ('SPB', 'HWI00000003', 'MM02');
select expect('corrected everywhere', (select string_agg(concat_ws(' ', spid, pihao, sxrq), ', ' order by spid)
                                       from Store_pihao_pici where pihao in ('MM01', 'MM02')),
              'SPB MM02 2037-01, SPB MM02 2037-01, SPU MM02 2037-01');
select expect('its report is found', (select string_agg(InfoFileName, ' ') from S_InfoFileLibrary where ObjectID = 'SPB&MM02'),
              'report.pdf');
select pay(:'bill');
select expect('sold as what it is', (select pihao from retmxls where lshh = :'bill'), 'MM02');
select save('121', jsonb_build_object('dwbh', (select dwbh from cwk where djbh = :'receipt')),
            jsonb_build_array(jsonb_build_object('spid', 'SPB', 'shl', 4, 'hshj', 5, 'pihao', 'MM01', 'hw', 'HWI00000001',
                              'guidpici', (select GuidPiCi from ywmxk where djbh = :'receipt')))) as back \gset
select expect('the paper says what the boxes say', (select pihao || sxrq from jxdjmx where djbh = :'back'), 'MM022037-01');
update Store_pihao_pici set dangqzht = '召回' where (spid, hw, pihao) = ('SPB', 'HWI00000001', 'MM02');
select expect('recalled on each shelf', (select string_agg(distinct b.state, ' ') from batches_left b where b.pihao = 'MM02'), '召回');

-- The free boxes of a delivery have the number of the paid ones.
select save('120', '{"dwbh": "DWI00000002", "hw": "HWI00000001"}', (select jsonb_agg(jsonb_build_object(
    'spid', 'SPB', 'shl', quantity, 'hshj', price, 'hw', 'HWI00000001', 'pihao', pihao, 'sxrq', '2039-01'))
    from (values (10, 5, 'G1'), (2, 0, 'G1'), (1, 5, ''), (1, 0, '')) l(quantity, price, pihao)));
update Store_pihao_pici set pihao = 'G2' where pihao = 'G1' and shl = 10;
update Store_pihao_pici set pihao = 'G3' where GuidPiCi = (select min(GuidPiCi) from Store_pihao_pici where pihao = '' and shl = 1 and spid = 'SPB');
select expect('corrected on the free ones', (select string_agg(pihao || ' ' || trim_scale(shl), ', ' order by pihao, shl desc) from Store_pihao_pici
                                             where pihao like 'G_'), 'G2 10, G2 2, G3 1');
select expect('more of that number', (select v.detail from Store_pihao_pici b, stock_verdict('sale', spid, hw, GuidPiCi, '', 3) v
                                      where (b.spid, b.pihao, b.shl) = ('SPB', 'G2', 2)) like '%另一批还有 10%', true);
-- Two boxes expire soon. Who takes three gets them of the next batch, and is told nothing of the first one.
insert into spkfk (spid, spbh, spmch, dw, jingd, shlv) values ('SPN', 'N', '试品近', '盒', '经销', 13);
select save('120', '{"dwbh": "DWI00000002", "hw": "HWI00000001"}', (select jsonb_agg(jsonb_build_object(
    'spid', 'SPN', 'shl', quantity, 'hshj', 5, 'hw', 'HWI00000001', 'pihao', pihao, 'sxrq', expires))
    from (values (2, 'N1', to_char(current_date + 60, 'yyyy-mm-dd')), (9, 'N2', '2098-01')) l(quantity, pihao, expires)));
select expect('expires soon', (select string_agg(coalesce(substring(v.message, '批号 (\w+)'), '-'), ' ' order by n)
                               from generate_series(1, 3) n, stock_verdict('till', 'SPN', '', '', '', n) v), 'N1 N1 -');
\o
select * from faults;
