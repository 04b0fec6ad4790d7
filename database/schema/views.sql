create or replace view sphwph as
select hw, spid, pihao, max(sxrq) as sxrq, sum(shl) as shl, max(gebjj) as gebjj, '' as dwmch,
       max(rq) as rq, max(baozhiqi) as baozhiqi, max(dangqzht) as dangqzht
from Store_pihao_pici
group by hw, spid, pihao;

create or replace view maxbhz as
select 'Z' as biaoshi, 'Z' || lpad(last_value::text, 10, '0') as maxbh from ledger_serial;
