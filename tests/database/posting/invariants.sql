-- What must hold after every transaction: each row that broken() answers is a fault.
create function broken() returns table (rule text, what text)
language plpgsql as $$
begin
    return query
    select 'batches of a location = its stock', concat_ws(' ', hw, spid, hwshl, p.shl)
    from hwsp full join (select b.hw, b.spid, sum(b.shl) as shl from Store_pihao_pici b group by b.hw, b.spid) p
        using (hw, spid)
    where coalesce(hwshl, 0) <> coalesce(p.shl, 0)
    union all
    select 'locations of a goods = its stock', concat_ws(' ', spid, kcshl, h.shl, kcje, h.je)
    from spkfjc full join (select s.spid, sum(s.hwshl) as shl, sum(s.hwje) as je from hwsp s group by s.spid) h
        using (spid)
    where (coalesce(kcshl, 0), coalesce(kcje, 0)) <> (coalesce(h.shl, 0), coalesce(h.je, 0))
    union all
    select 'last ledger balance = stock of the goods', f.spid
    from spkfjc f
    left join lateral (select s.jcshl, s.jcje from splsk s where s.spid = f.spid order by s.plh desc limit 1) l on true
    where (f.kcshl, f.kcje) <> (coalesce(l.jcshl, 0), coalesce(l.jcje, 0))
    union all
    select 'last ledger balance = stock of the location', concat_ws(' ', h.hw, h.spid)
    from hwsp h left join lateral (select s.hwjcsh, s.hwjcer from splsk s where (s.spid, s.hw) = (h.spid, h.hw)
                                   order by s.plh desc limit 1) l on true
    where (h.hwshl, h.hwje) <> (coalesce(l.hwjcsh, 0), coalesce(l.hwjcer, 0))
    union all
    select 'each balance follows from the one before', t.plh
    from (select s.plh, s.rq < lag(s.rq) over w as early,
                 s.jcshl - lag(s.jcshl, 1, 0::numeric) over w - s.rkshl + s.chkshl as shl,
                 s.jcje - lag(s.jcje, 1, 0::numeric) over w - s.rkje + s.chkje as je
          from splsk s window w as (partition by s.spid order by s.plh)) t
    where t.early or t.shl <> 0 or t.je <> 0
    union all
    select 'sales = cost + margin', s.plh from splsk s where s.xshe <> s.chkje + s.ml or s.xshje <> s.xshe
    union all
    select 'no value without quantity, none of the other sign', concat_ws(' ', h.hw, h.spid, h.hwshl, h.hwje)
    from hwsp h where (h.hwshl = 0 and h.hwje <> 0) or h.hwshl * h.hwje < 0
    union all
    select 'a trade line has one ledger row', concat_ws(' ', y.djbh, y.dj_sn, count(s.plh))
    from ywmxk y left join splsk s using (djbh, dj_sn, spid)
    where y.djbh ~ '^(JH|XS)[ABC]' group by y.djbh, y.dj_sn having count(s.plh) <> 1
    union all
    select 'a head is the sum of its lines',
           concat_ws(' ', c.djbh, c.hsje, sum(y.hsje), c.je, sum(y.je), c.she, sum(y.she), c.ml, sum(y.ml))
    from cwk c join ywmxk y using (djbh)
    where c.djbh ~ '^(JH|XS)[ABC]' group by c.djbh
    having (c.hsje, c.je, c.she, c.ml) <> (sum(y.hsje), sum(y.je), sum(y.she), sum(y.ml))
    union all
    select 'tenders of a bill = received, lines = that with round-off and rebate', m.lshh
    from retmast m
    where m.sshje <> (select sum(j.sshje) from retjels j where j.lshh = m.lshh)
       or m.sshje + m.moling + m.yhje <> (select sum(l.sshje) from retmxls l where l.lshh = m.lshh)
    union all
    select 'a round-off is cents', concat_ws(' ', m.lshh, m.moling) from retmast m where abs(m.moling) >= 0.15
    union all
    select 'what comes back brings money and takes none', concat_ws(' ', l.lshh, l.spmch, l.sshje, l.yhje)
    from retmxls l where l.sale_xiaoph <> '' and l.sshje > l.yhje
    union all
    select 'no number is missing between two receipts', concat_ws(' ', r.before, r.xiaoph)
    from (select b.xiaoph, lag(b.xiaoph) over w as before,
                 right(b.xiaoph, 5)::integer - lag(right(b.xiaoph, 5)::integer) over w as step
          from sold_bills b window w as (order by right(b.xiaoph, 5))) r
    where r.step <> 1
    union all
    select 'lines of a bill = its ledger rows', l.djbh
    from (select r.djbh, sum(r.shl) as q, sum(r.chbje) as c from retmxls r group by r.djbh) l
    left join (select k.djbh, sum(k.chkshl) as q, sum(k.chkje) as c from splsk k group by k.djbh) s using (djbh)
    where (l.q, l.c) is distinct from (s.q, s.c)
    union all
    select 'open lines = balance of the partner', concat_ws(' ', dwbh, yshye, o.x, yfye, o.j)
    from mchk left join (select f.dwbh, sum(f.hsje - f.yisfje) filter (where t.side = 'yshye') as x,
                                sum(f.hsje - f.yisfje) filter (where t.side = 'yfye') as j
                         from mxysyf f left join trades t on t.djbs = left(f.djbh, 3) group by f.dwbh) o using (dwbh)
    where (yshye, yfye) <> (coalesce(o.x, 0), coalesce(o.j, 0))
    union all
    select 'settled = what settlements say', concat_ws(' ', djbh, dj_sn)
    from mxysyf left join (select d.djbh, d.dj_sn, sum(d.jiesje) as s from DAT_js_mxls d group by d.djbh, d.dj_sn) d
        using (djbh, dj_sn)
    where yisfje <> coalesce(d.s, 0)
    union all
    select 'a book = its last journal balance', z.jsfsmch
    from zhbuzl z
    left join lateral (select b.jcje from zhbuzhye b where b.jsfsid = z.jsfsid order by b.plh desc limit 1) l on true
    where z.bqye <> coalesce(l.jcje, 0)
    union all
    select 'a book = what it stands for', concat_ws(' ', z.jsfsmch, z.bqye, v.je)
    from zhbuzl z
    join (values ('stock', (select sum(f.kcje) from spkfjc f)), ('cost', (select sum(s.chkje) from splsk s)),
                 ('receivable', (select sum(m.yshye) from mchk m)), ('payable', (select sum(m.yfye) from mchk m)),
                 ('card', (select sum(c.ye) from Base_Info_Card c)), ('credit', (select sum(q.qianzhje) from qianzhz q))) v(kind, je) using (kind)
    where z.bqye <> coalesce(v.je, 0)
    union all
    select 'a card holds what its records say', c.CardCode
    from Base_Info_Card c
    left join (select d.CardID, sum(d.CashMoney + d.GiveMoney) as m, sum(d.jifen) as p from DAT_CardRecords d
               group by d.CardID) r
         on r.CardID = c.CardID
    where (c.ye, c.jifen) <> (coalesce(r.m, 0), coalesce(r.p, 0))
    union all
    select 'taken from a line = what later documents say', concat_ws(' ', s.djbh, s.dj_sn, s.yiwchsl, t.quantity)
    from (select djbh, dj_sn, RowGuid, yiwchsl from jxjhmx union all select djbh, dj_sn, RowGuid, yiwchsl from jxddmx
          union all select djbh, dj_sn, RowGuid, yiwchsl from gsp_jxdjmx
          union all select djbh, dj_sn, RowGuid, yiwchsl from jxdjmx
          union all select djbh, dj_sn, RowGuid, yiwchsl from ywmxk) s
    left join (select d.source, f.line, f.quantity
               from (select xgdjbh as source from jxddmx union select xgdjbh from gsp_jxdjmx
                     union select xgdjbh from jxdjmx
                     union select xgdjbh from ywmxk) d cross join taken_from(d.source) f
               where d.source <> '') t on (t.source, t.line) = (s.djbh, s.RowGuid)
    where s.yiwchsl <> coalesce(t.quantity, 0)
    union all
    select 'what can go back or get another price = what is open of a trade', concat_ws(' ', y.djbh, y.dj_sn, s.shl, y.shl - y.yiwchsl)
    from ywmxk y cross join lateral (select coalesce(sum(p.quantity), 0) as shl from standing_prices(y.djbh, y.dj_sn) p) s
    where y.djbh ~ '^(JH|XS)A' and y.shl > 0 and y.is_chonghong = '否' and s.shl <> y.shl - y.yiwchsl
    union all
    select 'what is on its way with an order is open on its papers', concat_ws(' ', q.djbh, q.spid, q.shl, o.shl)
    from (select l.djbh, l.spid, sum(l.bhshl) as shl from SmartQuoteGoodsSumList l
          where l.OrderGoodsState = '2已在途' and l.djbh like 'JHF%' group by l.djbh, l.spid) q
    left join (select p.ordered, p.spid, sum(p.shl - p.zuofshl - p.yiwchsl) as shl
               from (select djbh as ordered, spid, shl, zuofshl, yiwchsl from jxddmx
                     union all select order_of(xgdjbh, xgRowGuid), spid, shl, zuofshl, yiwchsl from gsp_jxdjmx
                     union all select order_of(xgdjbh, xgRowGuid), spid, shl, zuofshl, yiwchsl from jxdjmx) p
               group by p.ordered, p.spid) o on (o.ordered, o.spid) = (q.djbh, q.spid)
    where q.shl > coalesce(o.shl, 0)
    union all
    select 'a paper is offered as long as something of it is open', concat_ws(' ', h.djbh, h.is_zx)
    from (select h.djbh, h.is_zx, bool_or(l.is_zx = '否') as is_open
          from (select djbh, is_zx from jxjhhz union all select djbh, is_zx from jxddhz
                union all select djbh, is_zx from gsp_jxdjhz union all select djbh, is_zx from jxdjhz) h
          join (select djbh, is_zx from jxjhmx union all select djbh, is_zx from jxddmx
                union all select djbh, is_zx from gsp_jxdjmx union all select djbh, is_zx from jxdjmx) l using (djbh)
          group by h.djbh, h.is_zx) h
    where (h.is_zx = '否' and h.is_open) <> exists (select from open_lines(h.djbh) o where o.quantity > 0)
    union all
    select 'invoiced quantity = what invoices say', concat_ws(' ', djbh, dj_sn)
    from ywmxk left join (select d.djbh, d.dj_sn, sum(d.shl) as s from fapiaodet d group by d.djbh, d.dj_sn) f
        using (djbh, dj_sn)
    where yikfapsl <> coalesce(f.s, 0)
    union all
    select 'a document has lines', c.djbh from cwk c
    where c.djbh ~ '^(JH|XS)[ABC]' and not exists (select from ywmxk y where y.djbh = c.djbh)
    union all
    select 'a line has its document', concat_ws(' ', y.djbh, y.dj_sn) from ywmxk y
    where not exists (select from cwk c where c.djbh = y.djbh)
    union all
    select 'a ledger row has its line', concat_ws(' ', s.djbh, s.dj_sn) from splsk s
    where s.djbh ~ '^(JH|XS)[ABC]' and not exists (select from ywmxk y where (y.djbh, y.dj_sn) = (s.djbh, s.dj_sn))
    union all
    select 'a ledger row has its bill', s.djbh from splsk s
    where s.djbh ~ '^XS[LQ]' and not exists (select from retmxls l where l.djbh = s.djbh)
    union all
    select 'a bill line has its bill', l.lshh from retmxls l
    where not exists (select from retmast m where m.lshh = l.lshh)
    union all
    select 'a paid bill has tenders', m.lshh from retmast m
    where m.sshje <> 0 and not exists (select from retjels j where j.lshh = m.lshh)
    union all
    select 'a bill waits or is posted', lshh from retmast join pos_mast using (lshh)
    union all
    select 'each balance of a book follows from the one before', concat_ws(' ', t.jsfsid, t.plh)
    from (select b.jsfsid, b.plh, b.jcje - lag(b.jcje, 1, 0::numeric) over w - b.zengjje + b.jiansje as je
          from zhbuzhye b window w as (partition by b.jsfsid order by b.plh)) t
    where t.je <> 0
    union all
    select 'cash = what bills brought in', concat_ws(' ', book.je, bills.je)
    from (select coalesce(sum(b.zengjje - b.jiansje), 0) as je from zhbuzhye b
          where b.jsfsid = book_of('cash') and b.djbh ~ '^XS[LQ]') book,
         (select coalesce(sum(j.sshje), 0) as je
          from (select r.sshje from retjels r where r.jsfsid = book_of('cash')
                union all select w.sshje from pos_jels w where w.jsfsid = book_of('cash')) j) bills
    where book.je <> bills.je
    union all
    select 'a closing = the ledger up to it', concat_ws(' ', c.spid, c.bqysh, l.jcshl, c.bqye, l.jcje)
    from ymjzhk c
    left join lateral (select s.jcshl, s.jcje from splsk s where s.spid = c.spid and s.yjzh = '是'
                       order by s.plh desc limit 1) l on true
    where c.jzhh = (select max(z.jzhh) from jzlsk z)
      and (c.bqysh, c.bqye) <> (coalesce(l.jcshl, 0), coalesce(l.jcje, 0))
    union all
    select 'what partners owed at the closing = their journal up to it', concat_ws(' ', dwbh, yshjzh, b.x, yfjzh, b.j)
    from mchk
    left join (select j.dwbh, sum(j.zengjje - j.jiansje) filter (where z.kind = 'receivable') as x,
                      sum(j.zengjje - j.jiansje) filter (where z.kind = 'payable') as j
               from zhbuzhye j join zhbuzl z using (jsfsid) where j.yjzh = '是' group by j.dwbh) b using (dwbh)
    where (yshjzh, yfjzh) <> (coalesce(b.x, 0), coalesce(b.j, 0));
end $$;
