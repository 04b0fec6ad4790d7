-- What must hold after every posting. broken() names each rule that doesn't, with the first row that breaks it.
create function broken() returns table (rule text, example text)
language sql as $$
    select '批次之和等于货位库存', min(x::text) from (
        select * from hwsp full join (select hw, spid, sum(shl) shl from Store_pihao_pici group by hw, spid) p using (hw, spid)
        where coalesce(hwshl, 0) <> coalesce(shl, 0)) x having count(*) > 0
    union all select '货位之和等于商品库存', min(x::text) from (
        select * from spkfjc full join (select spid, sum(hwshl) shl, sum(hwje) je from hwsp group by spid) h using (spid)
        where (coalesce(kcshl, 0), coalesce(kcje, 0)) <> (coalesce(shl, 0), coalesce(je, 0))) x having count(*) > 0
    union all select '商品帐页结存等于库存', min(x::text) from (
        select f.spid from spkfjc f left join lateral (select jcshl, jcje from splsk s where s.spid = f.spid order by plh desc limit 1) l on true
        where (kcshl, kcje) <> (coalesce(jcshl, 0), coalesce(jcje, 0))) x having count(*) > 0
    union all select '货位帐页结存等于库存', min(x::text) from (
        select h.spid, h.hw from hwsp h
        left join lateral (select hwjcsh, hwjcer from splsk s where (s.spid, s.hw) = (h.spid, h.hw) order by plh desc limit 1) l on true
        where (hwshl, hwje) <> (coalesce(hwjcsh, 0), coalesce(hwjcer, 0))) x having count(*) > 0
    union all select '每笔结存承接上一笔', min(x::text) from (
        select * from (select plh, rq < lag(rq) over w a, jcshl - lag(jcshl, 1, 0::numeric) over w - rkshl + chkshl b,
                              jcje - lag(jcje, 1, 0::numeric) over w - rkje + chkje c
                       from splsk window w as (partition by spid order by plh)) t where a or b <> 0 or c <> 0) x having count(*) > 0
    union all select '销售额等于成本加毛利', min(x::text) from (select plh from splsk where xshe <> chkje + ml or xshje <> xshe) x having count(*) > 0
    union all select '数量与金额同在同号', min(x::text) from (
        select hw, spid from hwsp where (hwshl = 0 and hwje <> 0) or hwshl * hwje < 0) x having count(*) > 0
    union all select '小票收款等于商品金额', min(x::text) from (
        select m.lshh from retmast m where sshje <> (select sum(sshje) from retjels j where j.lshh = m.lshh)
            or sshje + moling + yhje <> (select sum(sshje) from retmxls l where l.lshh = m.lshh)) x having count(*) > 0
    union all select '小票明细等于商品帐页', min(x::text) from (
        select djbh from (select djbh, sum(shl) q, sum(chbje) c from retmxls group by djbh) l
        left join (select djbh, sum(chkshl) q, sum(chkje) c from splsk group by djbh) s using (djbh)
        where (l.q, l.c) is distinct from (s.q, s.c)) x having count(*) > 0
    union all select '账簿余额等于流水结存', min(x::text) from (
        select z.jsfsid from zhbuzl z left join lateral (select jcje from zhbuzhye b where b.jsfsid = z.jsfsid order by plh desc limit 1) l on true
        where bqye <> coalesce(jcje, 0)) x having count(*) > 0
    union all select '账簿余额等于所记的东西', min(x::text) from (
        select jsfsbh from zhbuzl join (values
            ('135', (select sum(kcje) from spkfjc)), ('511', (select sum(chkje) from splsk)),
            ('113', (select sum(yshye) from mchk)), ('203', (select sum(yfye) from mchk))) v(jsfsbh, je) using (jsfsbh)
        where bqye <> coalesce(je, 0)
        union all select jsfsid from zhbuzl join (values
            ('DJS00000100', (select sum(ye) from Base_Info_Card)), ('DJS00000109', (select sum(qianzhje) from qianzhz))) v(jsfsid, je) using (jsfsid)
        where bqye <> coalesce(je, 0)) x having count(*) > 0
    union all select '会员卡余额等于卡记录', min(x::text) from (
        select CardID from Base_Info_Card left join (select CardID, sum(CashMoney + GiveMoney) m, sum(jifen) p from DAT_CardRecords group by CardID) r using (CardID)
        where (ye, jifen) <> (coalesce(m, 0), coalesce(p, 0))) x having count(*) > 0;
$$;
