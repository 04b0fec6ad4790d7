-- Postings find their account books by what these are for, whatever ids and codes a shop has given them.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/till.sql
\ir posting/expect.sql
\o /dev/null
-- An older shop knows them by id or code only.
update zhbuzl set kind = '';
\ir ../../database/schema/ledger.sql
select expect('kinds', (select string_agg(kind, ' ' order by jsfsbh) from zhbuzl where kind <> ''),
              'cash card points credit prepaid receivable stock payable cost');

set session_replication_role = replica;
update zhbuzhye j set jsfsid = 'ZB' || z.jsfsbh from zhbuzl z where z.jsfsid = j.jsfsid;
update zhbuzl set (jsfsid, jsfsbh) = ('ZB' || jsfsbh, '9' || jsfsbh);
set session_replication_role = origin;
select book('现金') as cash, book('储值卡') as cards \gset

select dwbh as partner from mchk where dwbh <> 'DWI00010000' order by dwbh limit 1 \gset
update mchk set xsxde = 0;
select save('120', jsonb_build_object('dwbh', :'partner', 'isjs', '是', 'sjsz', 100, 'jsfsbh', '9101'),
            '[{"spid": "SPH00000094", "shl": 100, "hshj": 11.3, "pihao": "A", "sxrq": "2099-05", "hw": "HWI00000001"}]');
select save('220', jsonb_build_object('dwbh', :'partner'),
            '[{"spid": "SPH00000094", "shl": 10, "hshj": 20, "hw": "HWI00000001"}]');
select after('purchase and sale');
select expect('cash', book('现金') - :cash, -100.00);

select CardCode as card, CardID as cardid from Base_Info_Card where beactive = '是' order by CardID limit 1 \gset
select move_card(:'cardid', 'LCZ1', '充值', 50), move_card(:'cardid', 'LJF1', '调整', jifen => 1000);
select open_bill() as bill \gset
select scan(:'bill', (select spbh from spkfk where spid = 'SPH00000094'), 9);
select pay(:'bill', '{"储值卡": 5, "积分兑现": 2, "欠款": 3}', :'card');
select after('a bill paid in four ways');
select expect('card, points, credit', book('储值卡') - :cards || ' ' || book('积分兑现') || ' ' || book('欠款'),
              '45.00 2.00 3.00');

-- Cashiers know the ways to pay by their places.
insert into zhbuzl (jsfsid, jsfsbh, jsfsmch, iskzf) values ('OWN', '100', '消费券', '是');
select open_bill() as bill \gset
select expect('a new way to pay', (select jsfsmch from tmp_pos_jels where lshh = :'bill' order by RowID desc limit 1),
              '消费券');

select ymjz_proc(to_char(current_date, 'yyyy-mm-dd'), to_char(current_date, 'yyyy'), to_char(current_date, 'mm'));
select after('closing');
\o
select * from faults;
