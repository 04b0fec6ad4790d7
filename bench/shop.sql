-- Fills a new shop with a year of business: 50,000 goods, 200,000 cards, 200,000 bills with 2,000,000 sold lines, all as if
-- it had been posted. Takes a minute or two. Run it in a fresh copy of the starter shop.
-- With -v years=10 it is the business of ten years: each of the goods came in six times, of which one is left, and each month is
-- closed. That takes some minutes more.
\if :{?years}
\else
    \set years 1
\endif
select :years * 365 as days, case when :years > 1 then 6 else 1 end as deliveries \gset
set client_min_messages = warning;
set synchronous_commit = off;
set work_mem = '256MB';
set maintenance_work_mem = '512MB';
select setseed(0.5) \g /dev/null

-- Indexes come back at the end, which is much quicker.
create temp table big_indexes as
select indexname, indexdef from pg_indexes
where schemaname = 'public' and tablename in ('splsk', 'retmxls', 'retmast', 'retjels', 'spkfk', 'base_info_card')
  and indexname not in (select conname from pg_constraint);
select format('drop index %I', indexname) from big_indexes \gexec

create temp table drug as
select n, 'SPB' || lpad(n::text, 8, '0') as spid, '88' || lpad(n::text, 6, '0') as spbh,
       round((2 + random() * 60)::numeric, 2) as cost,
       (array['阿莫西林', '头孢克肟', '布洛芬', '维生素', '感冒灵', '板蓝根', '甘草', '氯雷他定', '蒙脱石', '奥美拉唑'])[1 + n % 10]
           || (array['胶囊', '片', '颗粒', '口服液', '滴丸', '软膏', '喷雾剂'])[1 + n % 7] || n as spmch
from generate_series(1, 50000) n;
insert into spkfk (spid, spbh, sptm, spmch, suming, zjm, shpgg, dw, shengccj, shlv, hshjj, jj, lshj, huiytj, chbjs,
                   jingd, businessscope, chflx, fdbs, GuidLock)
select spid, spbh, '69' || lpad(n::text, 11, '0'), spmch, spmch, lower('yp' || to_hex(n)), 10 + n % 30 || '片', '盒',
       '厂家' || n % 300, 13, round(cost * 1.13, 2), cost, round(cost * 1.6, 1), round(cost * 1.5, 1), '加权移动', '经销',
       '化学药', '非处方药', 'WWW', spid
from drug;

insert into Base_Info_Card (CardID, CardCode, CardName, zjm, PhoneNumber, CardType, MemberLevel, fdbs, GuidLock)
select 'CIB' || lpad(n::text, 8, '0'), '8' || lpad(n::text, 8, '0'), '会员' || n, 'hy' || n,
       '13' || lpad(n::text, 9, '0'), '积分卡', '', 'WWW', 'CIB' || lpad(n::text, 8, '0')
from generate_series(1, 200000) n;

-- Ten goods a bill, the popular ones more often, one box or two.
create temp table sold as
select bill, line, d.spid, d.spmch, d.spbh, d.cost, d.n, 1 + (random() < 0.2)::integer as shl,
       round(d.cost * 1.6, 1) as dj, to_char(current_date - :days + bill * :days / 200001, 'yyyy-mm-dd') as rq,
       ntile(:deliveries) over (partition by d.spid order by bill, line) as delivery
from generate_series(1, 200000) bill cross join generate_series(1, 10) line
join drug d on d.n = 1 + (bill * 7919 + line * 5003 + (bill % 13) * line) % 50000;
create temp table received as
select d.*, k.delivery, k.batch, 'B' || (d.n + :deliveries - k.delivery) % 1000 as pihao, k.rest,
       k.rest + coalesce(s.shl, 0) as shl, row_number() over (order by k.delivery, d.n) as entry,
       sum(k.rest + coalesce(s.shl, 0)) over (partition by d.spid order by k.delivery) as had
from drug d
cross join lateral (select delivery, case when delivery = :deliveries then 5 + d.n % 40 else 0 end as rest,
                           '{B' || d.spid ||
                           case when delivery < :deliveries then '-' || delivery else '' end || '}' as batch
                    from generate_series(1, :deliveries) delivery) k
left join (select spid, delivery, sum(shl) as shl from sold group by spid, delivery) s using (spid, delivery);
analyze received;

-- The ledger: the opening stock, then sale by sale.
create temp table first_number as select last_value as serial from ledger_serial;
insert into splsk (plh, djbh, dj_sn, djbs, spid, hw, GuidPiCi, pihao, rq, ontime, rkshl, rkdj, rkje, chbdj, hwjcsh,
                   hwjcer, jcshl, jcje, username)
select 'ZWWW' || lpad((f.serial + entry)::text, 10, '0'), 'JCL9' || lpad((entry / 500)::text, 7, '0'), 1 + entry % 500,
       'JCL', spid, 'HWI00000001', batch, pihao, to_char(current_date - :days - 1, 'yyyy-mm-dd'), '08:00:00', shl, cost,
       shl * cost, cost, had, had * cost, had, had * cost, '期初'
from received, first_number f order by entry;
insert into splsk (plh, djbh, dj_sn, djbs, spid, hw, GuidPiCi, pihao, rq, ontime, chkshl, chkje, chbdj, xshe, xshje, ml,
                   hwjcsh, hwjcer, jcshl, jcje, username, zhy)
select 'ZWWW' || lpad((f.serial + 50000 * :deliveries + bill * 10 + line)::text, 10, '0'),
       'XSLLSB' || lpad(bill::text, 8, '0'), line, 'XSL', spid, 'HWI00000001', batch, pihao, rq, '12:00:00', s.shl,
       s.shl * cost, cost, je, je, je - s.shl * cost, had, had * cost, had, had * cost, '收款员', '零售'
from (select s.*, round(s.shl * s.dj / 1.13, 2) as je, r.batch, r.pihao,
             l.had - sum(s.shl) over (partition by s.spid order by s.bill, s.line) as had
      from sold s join received r using (spid, delivery)
      join received l on l.spid = s.spid and l.delivery = :deliveries) s, first_number f order by bill, line;
select setval('ledger_serial', (select serial + 50000 * :deliveries + 2000010 from first_number)) \g /dev/null

insert into retmxls (lshh, plh, spid, spbh, spmch, shl, dj, lshj, ysje, sshje, je, she, chbdj, chbje, ml, hw, GuidPiCi,
                     pihao, djbh, xiaoph, rq, shlv, sktid, xshy)
select 'POS9' || lpad(bill::text, 7, '0'), line, spid, spbh, spmch, shl, dj, dj, shl * dj, shl * dj, je, shl * dj - je,
       cost, shl * cost, je - shl * cost, 'HWI00000001', batch, pihao, 'XSLLSB' || lpad(bill::text, 8, '0'),
       'LSB' || lpad(bill::text, 8, '0'), rq, 13, 'LSB', '尹小满'
from (select s.*, round(s.shl * s.dj / 1.13, 2) as je, r.batch, r.pihao from sold s
      join received r using (spid, delivery)) s order by bill, line;
insert into retmast (lshh, djbh, xiaoph, djlx, sktid, rq, ontime, shky, ysje, sshje, shkje, moling, yhje, fdbs, cardid)
select 'POS9' || lpad(bill::text, 7, '0'), 'XSLLSB' || lpad(bill::text, 8, '0'), 'LSB' || lpad(bill::text, 8, '0'),
       '810', 'LSB', min(rq), '12:00:00', '收款员', sum(shl * dj), sum(shl * dj), sum(shl * dj), 0, 0, 'WWW',
       case when bill % 3 = 0 then 'CIB' || lpad(bill::text, 8, '0') else '' end
from sold group by bill;
insert into retjels (lshh, jsfsid, jsfsmch, sshje, shkje, ysje, xiaoph, rq, shky, RowID)
select lshh, 'DJS00000001', '现金', sshje, sshje, sshje, xiaoph, rq, shky, 1 from retmast where lshh like 'POS9%';

-- Stock, and the books behind it.
insert into Store_pihao_pici (GuidPiCi, hw, spid, gebjj, shl, pici_from, pihao, sxrq, rq)
select batch, 'HWI00000001', spid, cost, rest, batch, pihao,
       to_char(current_date + 200 + n % 700 - (:deliveries - delivery) * :days / :deliveries, 'yyyy-mm-dd'),
       to_char(current_date - :days - 1 + (delivery - 1) * :days / :deliveries, 'yyyy-mm-dd') from received;
delete from received where rest = 0;
insert into hwsp (hw, spid, hwshl, hwje, chbdj) select 'HWI00000001', spid, rest, rest * cost, cost from received;
update spkfjc f set (kcshl, kcje, chbdj, zhjj) = (rest, rest * cost, cost, round(cost * 1.13, 2)) from received r
where r.spid = f.spid;
begin;
select move_money('135', 'JCL90000000', sum(rkje), sum(chkje)), move_money('511', 'JCL90000000', sum(chkje)) from splsk
where spid like 'SPB%' \g /dev/null
commit;
-- The cash of each bill. One row at a time, as tills book it, would take a quarter of an hour.
insert into zhbuzhye (plh, jsfsid, djbh, rq, zhy, ywy, zengjje, jcje)
select ledger_number(), 'DJS00000001', djbh, rq, '零售收款', shky, sshje, had
from (select m.*, z.bqye + sum(m.sshje) over (order by m.lshh) as had from retmast m, zhbuzl z
      where m.lshh like 'POS9%' and z.jsfsid = 'DJS00000001' order by m.lshh) b;
update zhbuzl set bqye = bqye + (select sum(sshje) from retmast where lshh like 'POS9%') where jsfsid = 'DJS00000001';

select indexdef from big_indexes \gexec
vacuum (analyze);
\o /dev/null
select format('select ymjz_proc(%L, %L, %L)', to_char(month - 1, 'yyyy-mm-dd'), to_char(month - 1, 'yyyy'),
              to_char(month - 1, 'mm'))
from generate_series(date_trunc('month', current_date - :days) + interval '1 month', current_date, interval '1 month') m
cross join lateral (select cast(m as date) as month) d where :years > 1
\gexec
\o
vacuum (analyze);
