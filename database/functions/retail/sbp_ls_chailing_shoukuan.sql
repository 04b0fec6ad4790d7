-- Before a bill is submitted: opens the packs whose units it lacks, where the shop wants that. What can't be opened doesn't
-- stop the sale.
create or replace function SBP_ls_ChaiLing_ShouKuan(
    djlx text, lshh text, ktid text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
declare
    lack record;
begin
    perform lock_bill(lshh);
    if is_paid(lshh) or setting('零售控制', '启用商品自动拆零', '否') <> '是' then
        return;
    end if;
    for lack in select c.zhhsp_spid, c.chlsp_spid, ceil((l.shl - s.shl) / c.chlxs) as packs
                from (select t.spid, sum(t.shl) as shl from tmp_pos_mxls t
                      where t.lshh = SBP_ls_ChaiLing_ShouKuan.lshh group by t.spid) l
                join chlspdymx c on c.chlsp_spid = l.spid and c.chlxs > 1
                cross join lateral (select coalesce((select sum(b.shl) from usable_batches('till', l.spid) b), 0)
                                         - waiting_anywhere(l.spid) as shl) s
                where l.shl > s.shl order by c.chlsp_spid collate "C" loop
        if split_pack(lack.zhhsp_spid, lack.packs, fdbs) > 0 then
            perform choose_units(lshh, lack.chlsp_spid);
        end if;
    end loop;
end $$;
