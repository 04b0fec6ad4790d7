-- The batches of a location under one number. Changes go to the batches themselves, see correct_batches.
create or replace view sphwph as
select p.hw, p.spid, p.pihao, max(p.sxrq) as sxrq, sum(p.shl) as shl,
       round(coalesce(sum(p.shl * p.gebjj) / nullif(sum(p.shl), 0), max(p.gebjj)), 5) as gebjj,
       (array_agg(m.dwmch order by p.rq desc, p.GuidPiCi desc))[1] as dwmch,
       max(p.rq) as rq, max(p.baozhiqi) as baozhiqi, max(p.dangqzht) as dangqzht
from Store_pihao_pici p left join mchk m on m.dwbh = p.pici_dwID
group by p.hw, p.spid, p.pihao;

-- All batches there have been, also those that somebody has deleted.
create or replace view known_batches as
select * from Store_pihao_pici union all select * from removed_batches;

-- The locations: whether this branch uses them, why what lies there isn't for sale, if it isn't, whether customers take
-- it from there, and whether somebody has judged that it isn't to be sold (released_goods). New deliveries and what waits
-- for a customer have only to be carried on.
create or replace view places as
select hw, hwbh, huowname, coalesce(hwlx, '') as hwlx, beactive = '是'
  and coalesce(fdbs, '') in ('', (select own_branch())) as here,
       '在' || case when hwlx in ('不合格品区', '退货区', '待验区', '发货区') then hwlx end as aside,
       coalesce(hwlx, '') in ('陈列区', '拆零区') as displays,
       coalesce(hwlx, '') in ('不合格品区', '退货区') as judged
from huoweizl;

-- What each batch has left on the shelf: paid bills have taken their goods and refunds have brought theirs, though both
-- may still wait for the day's closing. Its state says whether it may be sold: 合格, or why not. dangqzht is for people
-- who choose a batch: they see its date, and a delivery takes what waits for it. cost is that of one piece.
create or replace view batches_left as
select b.GuidPiCi, b.hw, b.spid, b.gebjj,
       cast(b.shl - coalesce(w.shl, 0) as numeric(14, 2)) as shl,
       b.pici_dwID, b.spbsm, b.pici_from, b.pihao, b.sxrq, b.baozhiqi, b.rq,
       coalesce(nullif(h.aside, '在发货区'), b.dangqzht) as dangqzht,
       case when h.hwlx = '不合格品区' then '不合格品'
            when expired_by(b.sxrq, (select day_in(0))) then '已过期'
            when coalesce(b.dangqzht, '') not in ('', '合格') then b.dangqzht
            else coalesce(h.aside, '合格') end as state,
       h.here, h.displays,
       piece_cost(g.jingd, g.jj, case when costed_singly(g.chbjs, (select usual_costing())) then b.gebjj end,
                  s.chbdj, s.hwshl, f.chbdj) as cost,
       b.shl as booked
from Store_pihao_pici b
left join (select spid, GuidPiCi, sum(shl) as shl from pos_mxls group by spid, GuidPiCi) w
    on (w.spid, w.GuidPiCi) = (b.spid, b.GuidPiCi)
left join places h on h.hw = b.hw
left join spkfk g on g.spid = b.spid
left join hwsp s on (s.hw, s.spid) = (b.hw, b.spid)
left join spkfjc f on f.spid = b.spid;

-- The same for whoever goes through the whole stock: without the empty ones, which are the most after some years.
create or replace view stock_left as
select * from batches_left where booked <> 0 or GuidPiCi in (select m.GuidPiCi from pos_mxls m);

-- What can be sold of an article: more has to be ordered when the rest has expired, is locked or rejected.
create or replace view sellable_stock as
select b.spid, sum(b.shl) as kcshl from stock_left b where b.here and b.state = '合格' group by b.spid;

-- What there was of all goods at each closing, what came and went before it: closed_stock leaves out what hadn't moved.
create or replace view stock_at_closing as
select j.jzhh, c.hw, c.spid, c.bqysh - (c.bqrsh - c.cksl) * m.moved as shqjzhshl,
       c.bqye - (c.bqrj - c.ckcb) * m.moved as shqjzhje,
       c.bqrsh * m.moved as bqrsh, c.bqrj * m.moved as bqrj, c.cgsl * m.moved as cgsl, c.cgje * m.moved as cgje,
       c.cksl * m.moved as cksl, c.ckcb * m.moved as ckcb, c.bqxsshl * m.moved as bqxsshl,
       c.bqxscbje * m.moved as bqxscbje, c.bqysh, c.bqye, c.xshje * m.moved as xshje, c.xsml * m.moved as xsml
from jzlsk j
cross join lateral (select distinct on (k.hw, k.spid) k.* from closed_stock k
                    where k.jzhh between coalesce(nullif(j.whole, ''), j.jzhh) and j.jzhh
                    order by k.hw, k.spid, k.jzhh desc) c
cross join lateral (select case when c.jzhh = j.jzhh then 1 else 0 end as moved) m
where m.moved = 1 or (c.bqysh, c.bqye) <> (0, 0);

-- The same by location and goods, and by goods, with what follows from it. Amounts at retail price aren't kept.
create or replace view ymhwjzmx as
select jzhh, hw, spid, shqjzhshl, coalesce(round(shqjzhje / nullif(shqjzhshl, 0), 5), 0) as shqjzdj, shqjzhje, bqrsh,
       bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, coalesce(round(bqye / nullif(bqysh, 0), 5), 0) as jcdj,
       bqye, xshje, xsml, coalesce(round(xsml * 100 / nullif(xshje, 0), 2), 0) as mll, 0.00 as lingsjzje,
       0.00 as rklsje, 0.00 as cglsje, 0.00 as cklsje,
       xshje as xshe, 0.00 as xxsj, 0.00 as zkzr, 0.00 as bjzz, 0.00 as jclsje, xsml as ml
from stock_at_closing where hw <> '';
create or replace view ymjzhk as
select jzhh, spid, shqjzhshl, coalesce(round(shqjzhje / nullif(shqjzhshl, 0), 5), 0) as shqjzdj, shqjzhje, bqrsh, bqrj,
       cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, coalesce(round(bqye / nullif(bqysh, 0), 5), 0) as jcdj, bqye,
       xshje, xsml, coalesce(round(xsml * 100 / nullif(xshje, 0), 2), 0) as mll, 0.00 as lingsjzje, 0.00 as rklsje,
       0.00 as cglsje, 0.00 as cklsje, xshje as xshe, 0.00 as xxsj, 0.00 as zkzr, 0.00 as bjzz, 0.00 as jclsje,
       xsml as ml
from stock_at_closing where hw = '';

-- What has been delivered, hasn't come back and is in no shipment yet.
create or replace view unshipped_lines as
select y.djbh, y.dj_sort from ywmxk y
where y.djbh like 'XSA%' and y.is_chonghong = '否' and y.shl > y.yiwchsl
  and not exists (select from wlglmx l where (l.djbh, l.dj_sort) = (y.djbh, y.dj_sort))
  and not exists (select from wlglmx_yfh l where (l.djbh, l.dj_sort) = (y.djbh, y.dj_sort));

-- How much of an article has to be ordered already or is on its way: what the list says, and what is open on orders,
-- requests and the papers between them and the stock, whoever has written those.
create or replace view goods_coming as
select c.spid, sum(c.quoted) + greatest(sum(c.listed), sum(c.open)) as quantity
from (select q.spid, case q.OrderGoodsState when '1未订货' then q.bhshl else 0 end as quoted,
             case q.OrderGoodsState when '2已在途' then q.bhshl else 0 end as listed, 0 as open
      from SmartQuoteGoodsSumList q
      union all
      select l.spid, 0, 0, l.shl - l.zuofshl - l.yiwchsl from jxddhz h join jxddmx l using (djbh)
      where h.djbs = 'JHF' and h.is_zx = '否'
      union all
      select l.spid, 0, 0, l.shl - l.zuofshl - l.yiwchsl from gsp_jxdjhz h join gsp_jxdjmx l using (djbh)
      where h.is_zx = '否'
      union all
      select l.spid, 0, 0, l.shl - l.zuofshl - l.yiwchsl from jxdjhz h join jxdjmx l using (djbh)
      where h.djbs in ('JHG', 'MRB') and h.is_zx = '否' and l.gsp_check <> '不合格'
      union all
      select l.spid, 0, 0, l.bhshl - l.zuofshl - l.yiwchsl
      from SmartPleaseGoodsMaster h join SmartPleaseGoodsDetail l using (djbh)
      where h.fdbs = (select own_branch()) and h.is_zx = '否'
      union all
      select l.spid, 0, 0, l.shl - l.yiwchsl from cwk h join ywmxk l using (djbh)
      where h.djbs = 'MCB' and h.to_fdbs = (select own_branch()) and h.is_zx = '否' and l.is_chonghong = '否') c
group by c.spid;

-- Whose account purchases (yfye) and sales (yshye) are on, by what their numbers begin with.
create or replace view trades as
select distinct djbs, case partner when 'supplier' then 'yfye' else 'yshye' end as side
from S_BillPosting where partner in ('supplier', 'customer') or movement = 'bill';

-- Whom to call at a branch about a requisition.
create or replace view khdjyh as
select m.dwbh, m.dwmch, m.zjm, m.lxr as zblxr, m.lxrdh as zblxrdh from mchk m;

create or replace view maxbhz as
select 'Z' as biaoshi, 'Z' || lpad(last_value::text, 10, '0') as maxbh from ledger_serial;

-- yyyy-mm counts from the first day of the month.
create or replace view GSP_sxrqyj as
select g.spbh, g.spmch, g.shpgg, g.dw, g.shengccj, p.pihao, p.sxrq, p.shl, h.huowname, h.zydengji,
       to_date(left(p.sxrq, 7), 'yyyy-mm') + coalesce(cast(nullif(substr(p.sxrq, 9), '') as integer), 1) - 1
       - cast((select day_in(0)) as date) as DaoQiTianShu
from stock_left p join spkfk g on g.spid = p.spid join huoweizl h on h.hw = p.hw
where p.shl > 0 and expired_by(p.sxrq, (select day_in(180)));

create or replace view GSP_danwei_zhengzhao_yj as
select m.danwbh, m.dwmch, c.CertificateName, c.validuntil,
       to_date(left(c.validuntil, 7), 'yyyy-mm') + cast(right(c.validuntil, 2) as integer) - 1
       - cast((select day_in(0)) as date) as DaoQiTianShu
from mchk m cross join lateral (values
    ('营业执照', m.yyzzyxq), ('药品许可证', m.xkzyxq), ('器械许可证', m.qxxkzyxq),
    ('质量保证协议', m.zbxyyxq), ('法人授权委托书', m.wtsyxq)) c(CertificateName, validuntil)
where m.beactive = '是' and c.validuntil ~ '^\d{4}-(0[1-9]|1[0-2])-[0-3]\d$'
  and expired(c.validuntil, 60);

-- Goods under quality management: drugs and devices are, also when nobody has said so.
create or replace view managed_goods as
select g.spid from spkfk g
where g.is_gsp = '是' or coalesce(nullif(g.gsp_yshshx, ''), nullif(g.chflx, ''), '非药品') <> '非药品' or g.pizhwh like '国药准字%'
      or g.businessscope like '%医疗器械';

-- The stock as quality records show it, by batch and location. Drugs are looked after, also when nobody has said how.
create or replace view gsp_stock as
select g.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, g.shengccj, g.pizhwh, g.zjm,
       case when coalesce(g.yp_yhfs, '') <> '' then g.yp_yhfs
            when exists (select from managed_goods m where m.spid = g.spid) then '常规养护'
            else '不需要养护' end as yp_yhfs, g.is_gsp,
       concat_ws('/', g.gsp_yshshx, g.FlCodeNameLevel_0, g.FlCodeNameLevel_1, g.FlCodeNameLevel_2, g.FlCodeNameLevel_3,
                 g.FlCodeNameLevel_4, g.FlCodeNameLevel_5) as classes,
       p.pihao, p.sxrq, case when p.sxrq ~ '^\d{4}-(0[1-9]|1[0-2])(-[0-3]\d)?$' then rpad(p.sxrq, 10, '-01')
                             else '' end as expiry, p.shl, h.huowname, h.hwlx
from stock_left p join spkfk g on g.spid = p.spid join huoweizl h on h.hw = p.hw
where p.shl > 0;

-- When a batch was looked after, and where: at a location, in a zone, or wherever it lay. Who posts a sheet has looked; a
-- list of what is on display is made before that, and only its findings tell.
create or replace view gsp_maintained as
select l.spid, l.pihao, h.rq, '' as huowname, '陈列区' as hwlx from GSP_chlyh_mxls l join GSP_chlyh_hz h using (djbh)
where l.ZhiLiangZhuangKuang <> ''
union all
select l.spid, l.pihao, h.rq, coalesce(h.huowname, ''), '' from GSP_zhdyh_mxls l join GSP_zhdyh_hz h using (djbh)
union all
select l.spid, l.pihao, h.rq, coalesce(h.huowname, ''), '' from GSP_kcyh_mxls l join GSP_kcyh_hz h using (djbh);

-- Mobile payments of which something is left to do, and the one thing that does it: ask again, post the bill, give the
-- money back, or settle it by hand.
create or replace view open_mobile_orders as
select o.*, case
    when o.state = '待付' then '再问'
    when exists (select from tmp_pos_mast m join tmp_pos_mxls l on l.lshh = m.lshh
                 where m.lshh = o.lshh and l.RowID <= coalesce(o.line, l.RowID)
                   and (m.lshh_hj = '' or exists (select from tmp_pos_mast_hj s where s.lshh = m.lshh_hj)))
        and not exists (select from pos_mast m where m.lshh = o.lshh)
        and not exists (select from retmast m where m.lshh = o.lshh)
        and not exists (select from DAT_MobilePayOrder b where b.origin = o.order_sn and b.lshh = '') then '入账'
    when o.money > 0
        and not exists (select from DAT_MobilePayOrder b
                        where b.origin = o.order_sn and b.lshh = '' and b.state = '未付') then '退回'
    else '人工' end as todo
from DAT_MobilePayOrder o where o.state in ('待付', '已付')
order by o.CreateDateTime;

-- Lines of open retail bills as write_till_lines answers them.
create or replace view written_lines as
select l.*, cast(null as text) as told, cast(null as text) as spread from tmp_pos_mxls l;

-- Retail bills that were paid, whether or not their goods have left the stock.
create or replace view sold_bills as
select lshh, djbh, djlx, xiaoph, rq, cardid, moling, yhje, sshje, cuxiao from retmast
union all
select lshh, djbh, djlx, xiaoph, rq, cardid, moling, yhje, sshje, cuxiao from pos_mast;

create or replace view sold_lines as
select lshh, rq, plh, spid, spbh, spmch, shpgg, shl, dj, lshj, ysje, sshje, je, yhje, youxj, cxfabh, is_gaijia,
       sale_xiaoph, sale_plh, chbje, she, ml, pihao, xiangoushl, is_zengpin, zhengdankoul, is_buyongka
from retmxls
union all
select lshh, rq, plh, spid, spbh, spmch, shpgg, shl, dj, lshj, ysje, sshje, je, yhje, youxj, cxfabh, is_gaijia,
       sale_xiaoph, sale_plh, chbje, she, ml, pihao, xiangoushl, is_zengpin, zhengdankoul, is_buyongka
from pos_mxls;

-- What every drawer has taken and given back, by bills (lshh) and without one. A bill on credit counts when it is sold,
-- and not once more when the debt is paid: then cash takes the place of the credit. A till that still runs the program of
-- before an update ends its shift by ontime.
create or replace view takings as
select lshh, rq, ontime, sktid, shkyid, shky, ysje, sshje, shkje, zhaol, moling, yhje, taking from retmast
union all
select lshh, rq, ontime, sktid, shkyid, shky, ysje, sshje, shkje, zhaol, moling, yhje, taking from pos_mast
union all
select null, d.rq, d.ontime, d.sktid, d.shkyid, d.shky, m.money, m.money, m.money, 0, 0, 0, d.taking
from drawer_cash d
cross join lateral (select case when exists (select from qianzhz q where q.lshh = d.djbh) then 0 else d.sshje end as money) m;

-- The same by the ways in which it was paid.
create or replace view takings_by_tender as
select m.rq, m.sktid, m.shkyid, m.shky, j.jsfsid, j.sshje, j.moling, m.taking
from retmast m join retjels j on j.lshh = m.lshh
union all
select m.rq, m.sktid, m.shkyid, m.shky, j.jsfsid, j.sshje, j.moling, m.taking
from pos_mast m join pos_jels j on j.lshh = m.lshh
union all
select rq, sktid, shkyid, shky, (select z.jsfsid from zhbuzl z where z.kind = 'cash'), sshje, 0, taking from drawer_cash
union all
select d.rq, d.sktid, d.shkyid, d.shky, (select z.jsfsid from zhbuzl z where z.kind = 'credit'), -d.sshje, 0, d.taking
from drawer_cash d join qianzhz q on q.lshh = d.djbh;

-- What may be used: neither deleted nor switched off. Postings ask again, see refuse_unusable.
create or replace view usable_goods as select spid from spkfk where beactive = '是';
-- loose units come out of packs
create or replace view ordered_goods as select spid from spkfk where beactive = '是' and coalesce(isno_chail, '') <> '是';
create or replace view usable_partners as select dwbh from mchk where beactive = '是';
create or replace view usable_places as select hw, hwbh, huowname, fdbs from huoweizl where beactive = '是';
create or replace view usable_cards as select CardID from Base_Info_Card
where beactive = '是' and coalesce(IsNo_blocked, '') <> '是';
create or replace view usable_books as select jsfsid, jsfsbh, jsfsmch, kind, isnode, RowID from zhbuzl
where beactive = '是' and iskzf = '是';

-- Which rows need another one, by its key or its name, and what happens when that is deleted (keep_needed): it stays until
-- somebody has done what `way` says; or they are removed with it, or emptied of it. `living` says which of them count, `name`
-- how people call them. A name that changes is carried to them (carry_name).
-- What is open with a partner is known to keep_open_accounts.
create or replace view needed_by (thing, col, tab, tab_col, living, who, name, way) as values
    ('bmdoc', 'bm', 's_info_zhiyuan', 'suoshubumen', 'beactive = ''是''', '位员工', 'zhyname',
     '请先在“员工信息管理”里给他们换部门'),
    ('info_banzu', 'bzname', 's_info_zhiyuan', 'custom_bzname', 'beactive = ''是''', '位员工', 'zhyname',
     '请先在“员工信息管理”里给他们换班组'),
    ('info_banzu', 'bzid', 'chain_fendianvsbanzu', 'bzid', 'true', '', '', 'removed'),
    ('s_info_zhiyuan', 'zhyname', 'mchk', 'ywy', 'beactive = ''是''', '个往来单位', 'dwmch',
     '请先在“往来单位管理”里给它们换业务员'),
    ('s_info_zhiyuan', 'zhyid', 'chain_fendianvszhiyuan', 'zhyid', 'true', '', '', 'removed'),
    ('s_info_juese', 'jsid', 's_juese_userlist', 'jsid', 'true', '', '', 'removed'),
    ('s_info_juese', 'jsid', 's_juese_quanxianlist', 'jsid', 'true', '', '', 'removed'),
    ('s_info_quanxian', 'qxid', 's_juese_quanxianlist', 'qxid', 'true', '', '', 'removed'),
    ('s_info_quanxian', 'qxid', 's_quanxian_functionlist', 'qxid', 'true', '', '', 'removed'),
    ('s_info_quanxian', 'qxid', 's_permissionmenu', 'qxid', 'true', '', '', 'removed'),
    ('s_info_quanxian', 'qxid', 's_permissionlist_gnbh_caozuo', 'qxid', 'true', '', '', 'removed'),
    ('base_info_jwh', 'jwhname', 'spkfk', 'jwh', 'beactive = ''是''', '种商品', 'spmch',
     '请先给它们换架位，或者直接修改这个架位的名称'),
    ('base_info_jwh', 'jwhid', 'jwh_vs_spid', 'jwhid', 'spid in (select g.spid from spkfk g where g.beactive = ''是'')', '种商品',
     'name_of(''spid'', spid)', '请先在“架位号对应商品设定”里给它们换架位'),
    ('base_info_jwh', 'jwhid', 'jwh_vs_spid', 'jwhid', 'true', '', '', 'removed'),
    ('base_info_jwh', 'jwhid', 'jwh_vs_hw', 'jwhid', 'true', '', '', 'removed'),
    ('base_info_wjy', 'wjy', 'spkfk', 'wjy', 'beactive = ''是''', '种商品', 'spmch',
     '有人接手时，请把这里的姓名改成接手的人'),
    ('huoweizl', 'huowname', 'spkfk', 'public_hwmch', 'true', '', '', 'emptied'),
    ('huoweizl', 'hw', 'jwh_vs_hw', 'hw', 'true', '', '', 'removed'),
    ('lsdtxb', 'duifbsh', 'huoweizl', 'duifbsh', 'beactive = ''是''', '个货位', 'huowname',
     '请先在“货位管理”里修改它们的对方标识'),
    ('lsdtxb', 'duifbsh', 'dbkpcrkhz', 'duifbsh', 'is_zx = ''否''', '张没有执行完的单据', 'djbh',
     '请先执行，或者在“修改单据”里删除'),
    ('chain_info_fendian', 'fdbs', 'chain_fendianvszhiyuan', 'fdbs',
     'zhyid in (select z.zhyid from s_info_zhiyuan z where z.beactive = ''是'')', '位员工', 'name_of(''zhyid'', zhyid)',
     '请先在“连锁分店对应员工”里给他们换分店'),
    ('chain_info_fendian', 'fdbs', 'chain_fendianvszhiyuan', 'fdbs', 'true', '', '', 'removed'),
    ('chain_info_fendian', 'fdbs', 'chain_fendianvsbanzu', 'fdbs', 'true', '', '', 'removed'),
    ('chain_info_fendian', 'fdbs', 'chain_shangpin_pricelist', 'fdbs', 'true', '', '', 'removed'),
    ('info_siji', 'sjname', 'wlglhz', 'sjname', 'true', '张没有发货的发货单', 'lshh', '请先发货，或者换一位司机'),
    ('info_car', 'platenumber', 'wlglhz', 'platenumber', 'true', '张没有发货的发货单', 'lshh', '请先发货，或者换一辆车'),
    ('spkfk', 'spid', 'jxddmx', 'spid', 'is_zx = ''否''', '张没有执行完的订单', 'djbh',
     '请先执行，或者在“订单删除”里作废'),
    ('spkfk', 'spid', 'gsp_jxdjmx', 'spid', 'is_zx = ''否''', '张没有执行完的单据', 'djbh',
     '请先执行，或者在“修改单据”里删除'),
    ('spkfk', 'spid', 'jxdjmx', 'spid', 'is_zx = ''否''', '张没有执行完的单据', 'djbh',
     '请先执行，或者在“修改单据”里删除'),
    ('spkfk', 'spid', 'chlspdymx', 'zhhsp_spid', 'chlsp_spid in (select g.spid from spkfk g where g.beactive = ''是'')',
     '种拆零商品', 'name_of(''spid'', chlsp_spid)', '请先删除它们，或者在“拆零设置(2步)”里取消对应'),
    ('spkfk', 'spid', 'cuxfamx', 'spid', 'offer_state(t) <> ''已结束''', '个促销方案',
     '(select coalesce(nullif(h.cxfamch, ''''), h.cxfabh) from cuxfahz h where h.cxfabh = t.cxfabh)', '请先从方案里删除这种商品'),
    ('spkfk', 'spid', 'chlspdymx', 'zhhsp_spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'chlspdymx', 'chlsp_spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'cuxhyrspmx', 'spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'cuxiao_jfbs_zdyspmx', 'spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'hyxgspmx', 'spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'promotion_hyxg', 'spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'chain_shangpin_pricelist', 'spid', 'true', '', '', 'removed'),
    ('spkfk', 'spid', 'jwh_vs_spid', 'spid', 'true', '', '', 'removed'),
    ('s_info_flfamx', 'id', 'spkfk', 'flfaid', 'beactive <> ''清''', '种商品', 'spmch', '请先把它们移到其他分类'),
    ('s_info_flfamx', 'id', 'mchk', 'flfaid', 'beactive <> ''清''', '个往来单位', 'dwmch', '请先把它们移到其他分类'),
    ('s_info_flfamx', 'id', 'base_info_card', 'flfaid', 'beactive <> ''清''', '张会员卡', 'cardname', '请先把它们移到其他分类');
