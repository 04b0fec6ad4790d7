-- What lies in the shop on its first day, as the document 期初库存单 that anybody can open. made and expires count days
-- from the installation.
create temp table new_batch (spbh text, hwbh text, shl numeric, hshj numeric, danwbh text, made integer,
                             expires integer);
\copy new_batch from 'batches.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into tmp_dj_mast (gzid, fieldname, fieldvalue)
select 'LGZ00000001', name, content from (values
    ('djbh', 'JCL00000001'), ('rq', to_char(current_date, 'yyyy-mm-dd')),
    ('ontime', to_char(clock_timestamp(), 'hh24:mi:ss')),
    ('dwbh', 'DWI00010000'), ('bm', '仓储部'), ('ywy', '钟立业'), ('username', '系统管理员'), ('zydengji', '总部'), ('fdbs', 'WWW'),
    ('beizhu', '期初库存')) h(name, content);

insert into tmp_dj_jcl130 (gzid, dj_sn, dj_sort, spid, spbh, spmch, shpgg, dw, shengccj, shpchd, pizhwh, yp_zhucang, hw,
                           hwbh, huowname, pihao, baozhiqi, sxrq, shl, hshj, hsje, shlv, dj, je, she, lshj, lshje)
select 'LGZ00000001', place, place, g.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shengccj, g.shpchd, g.pizhwh,
       g.yp_zhucang, h.hw, h.hwbh, h.huowname, to_char(current_date - made, 'yymmdd'),
       to_char(current_date - made, 'yyyy-mm-dd'), coalesce(to_char(current_date + expires, 'yyyy-mm-dd'), ''),
       n.shl, n.hshj, a.hsje, g.shlv, round(n.hshj / (1 + g.shlv / 100), 5), a.je, a.hsje - a.je, g.lshj,
       round(n.shl * g.lshj, 2)
from (select *, row_number() over (order by spbh, made desc) as place from new_batch) n
join spkfk g on g.spbh = n.spbh
join huoweizl h on h.hwbh = n.hwbh
cross join lateral (select round(n.shl * n.hshj, 2) as hsje,
                    round(round(n.shl * n.hshj, 2) / (1 + g.shlv / 100), 2) as je) a;

do $$ begin perform SPBill_Tally('LGZ00000001', '130', 'WWW'); end $$;

insert into cwk (djbh, djbs, djlx, rq, dwbh, bm, ywy, username, zydengji, fdbs, beizhu, je, she, hsje, lshe, chbje)
select * from jsonb_to_record(document_head('LGZ00000001')) as h(
    djbh text, djbs text, djlx text, rq text, dwbh text, bm text, ywy text, username text, zydengji text, fdbs text,
    beizhu text, je numeric, she numeric, hsje numeric, lshe numeric, chbje numeric);
do $$ begin perform copy_rows('tmp_dj_jcl130', 'ywmxk', 'gzid', 'LGZ00000001', '{"djbh": "JCL00000001"}'); end $$;

-- Recalls look for the supplier of a batch, whatever brought it in.
update Store_pihao_pici b set pici_dwID = m.dwbh
from new_batch n join spkfk g using (spbh) join huoweizl h using (hwbh) join mchk m using (danwbh)
where (b.spid, b.hw, b.pihao) = (g.spid, h.hw, to_char(current_date - n.made, 'yymmdd'));

delete from tmp_dj_jcl130 where gzid = 'LGZ00000001';
delete from tmp_dj_mast where gzid = 'LGZ00000001';
delete from dj_gzrec where gzid = 'LGZ00000001';
