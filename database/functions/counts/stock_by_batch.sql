-- What a count sheet of the older kind is made of: the batches of a location, by shelf, code, class and quantity.
create or replace function stock_by_batch(place text, shelf text, code text, quantity text, class text)
returns table (hw text, jwh text, xlh integer, spid text, spbh text, spmch text, shpgg text, dw text, shpchd text,
               pihao text, sxrq text, zhmshl numeric, zhmje numeric, chbdj numeric, lshj numeric, lshje numeric,
               hshsj numeric, hsje numeric, GuidPiCi text)
language sql stable as $$
    select s.hw, coalesce(f.jwh, ''), s.xlh::integer, g.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, b.pihao, b.sxrq,
           b.zhmshl, b.zhmje, b.chbdj, g.lshj, round(b.zhmshl * g.lshj, 2), g.hshsj, round(b.zhmshl * g.hshsj, 2),
           b.GuidPiCi
    from huoweizl h
    join hwsp s on s.hw = h.hw
    join spkfk g on g.spid = s.spid
    join stock_to_count(h.hw) b on b.spid = s.spid
    left join shelves_in(h.hw) f on f.spid = s.spid
    where h.huowname = place and h.beactive = '是'
      and strpos('、' || lower(coalesce(f.jwh, '')), '、' || lower(coalesce(shelf, ''))) > 0
      and starts_with(lower(g.spbh), lower(coalesce(code, '')))
      and case quantity when '库房数量大于零' then b.zhmshl > 0 when '库房数量等于零' then b.zhmshl = 0
               when '库房数量小于零' then b.zhmshl < 0
                        when '库房数量不等于零' then b.zhmshl <> 0 else true end
      and (coalesce(class, '') in ('', 'ALL') or g.spid in (select c.spid from goods_of_class('商品分类', class) c))
    order by s.xlh, g.spmch, b.pihao;
$$;
