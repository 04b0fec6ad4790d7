-- Goods that need price labels: those of a shelf, those of a price officer, or all that are in stock.
create or replace function base_biaoqian_import(jwh text default '', wjy text default '')
returns table (spid text, spmch text, shl numeric, rq text, pihao text, sxrq text)
language plpgsql stable as $$
begin
    if coalesce(base_biaoqian_import.jwh, '') <> '' and coalesce(base_biaoqian_import.wjy, '') <> '' then
        perform refuse(1, '不能同时填写架位号和物价员，请只留一个');
    end if;
    return query
    select g.spid, g.spmch, 1::numeric, day_in(0), coalesce(b.pihao, ''), coalesce(b.sxrq, '')
    from spkfk g
    left join spkfjc f on f.spid = g.spid
    left join (select distinct on (p.spid) p.spid, p.pihao, p.sxrq from stock_left p where p.shl > 0
               order by p.spid, p.state <> '合格', not p.displays, nullif(expiry_day(p.sxrq), ''), p.rq) b on b.spid = g.spid
    where g.beactive = '是'
      and case when base_biaoqian_import.jwh <> '' then exists (
                        select from jwh_vs_spid v join Base_Info_jwh j on j.jwhID = v.jwhID
                        where v.spid = g.spid and base_biaoqian_import.jwh in (j.jwhCode, j.jwhName))
               when base_biaoqian_import.wjy <> '' then g.wjy = base_biaoqian_import.wjy
               else f.kcshl > 0 end
    order by g.spbh;
    if not found then
        perform refuse(2, case when jwh <> '' then format('架位号“%s”没有商品', jwh)
                               when wjy <> '' then format('物价员“%s”没有商品', wjy)
                               else '没有有库存的商品' end || '，打印表保持不变');
    end if;
end $$;
