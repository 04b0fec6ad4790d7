-- How much of an article, or of each, has to be ordered already or is on its way: what the list says, and what is open on
-- orders, requests and the papers between them and the stock, whoever has written those.
create or replace function goods_coming(article text default null) returns table (spid text, quantity numeric)
language sql stable as $$
    select c.spid, sum(c.quoted) + greatest(sum(c.listed), sum(c.open))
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
    where article is null or c.spid = article
    group by c.spid;
$$;
