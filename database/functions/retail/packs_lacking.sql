-- What speaks against an open bill that sells packs and also their units, when there are enough for each alone and not
-- for both. `refuses` when the shop doesn't sell below zero.
create or replace function packs_lacking(lshh text)
returns table (pack text, loose text, message text, detail text, refuses boolean)
language plpgsql stable as $$
declare
    allowed constant boolean := setting('零售控制', '允许零售负库存', '是') = '是';
begin
    if setting('零售控制', '启用商品自动拆零', '否') <> '是'
       or not exists (select from tmp_pos_mxls l join chlspdymx c on c.chlsp_spid = l.spid
                      join tmp_pos_mxls p on (p.lshh, p.spid) = (l.lshh, c.zhhsp_spid) and p.shl > 0
                      where l.lshh = packs_lacking.lshh) then
        return;
    end if;
    return query
    select p.zhhsp_spid, p.chlsp_spid,
           format('%s库存不足：还要拆开 %s 盒%s，除本单销售的以外只有 %s 盒', goods_label(p.chlsp_spid), p.wanted,
                  goods_label(p.zhhsp_spid), trim_scale(p.closed)),
           case when allowed then '出库后库存为负数，请尽快补做入库' else '请减少数量，或先入库' end, not allowed
    from packs_to_open(lshh) p
    where p.wanted > p.closed;
end $$;
