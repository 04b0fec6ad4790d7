-- However much a shop has gathered, a member's bill, a list of what runs short and a document that others take from
-- read only what is theirs, and a list to choose from reads the stock once. Functions that are given a name would
-- compare all their texts by pinyin, and find no index.
\ir posting/till.sql
\o /dev/null
update spkfk set kcxx = 900 where spid = 'SPH00000001';
select djbh_new as warning from SPSmart_StockCeilingFloorWarn('W', '2026-01-01', '2026-01-31', '测试') \gset
select open_bill() as bill \gset
select scan(:'bill', '01010001');
set enable_seqscan = off;
begin;
create temp table before as select * from pg_stat_xact_user_tables; -- what came before may still be counted
select pay(:'bill', '{}', '7WWW00001'), SPSmart_AutoOrderGoods(:'warning', '测试'), later_document('JHF00000001');
select replace(zdysqls, ':v_get', quote_literal('%')) from zl_sel_fa
where fangabh in ('Smart_QuoteGoodsAdd', 'SmartStockOutGoodsList') \gexec
\o
select t.relname, t.seq_scan - coalesce(b.seq_scan, 0) as whole, t.idx_tup_fetch - coalesce(b.idx_tup_fetch, 0) as rows
from pg_stat_xact_user_tables t left join before b using (relid)
where t.relname in ('spkfk', 'spkfjc', 'hwsp', 'store_pihao_pici', 'splsk', 'cwk', 'ywmxk', 'jxddmx', 'jxdjmx', 'mchk', 'base_info_card',
                    'dat_cardrecords', 'retmast', 'retmxls', 'retjels', 'zhbuzhye')
  and (t.seq_scan > coalesce(b.seq_scan, 0) or t.idx_tup_fetch > coalesce(b.idx_tup_fetch, 0) + 10000); -- of some hundred
