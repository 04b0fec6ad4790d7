-- Before a bill is submitted: opens the packs whose units it lacks, where the shop wants that. What can't be opened
-- doesn't stop the sale.
create or replace function SBP_ls_ChaiLing_ShouKuan(
    djlx text, lshh text, ktid text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
declare
    lack record;
begin
    if setting('零售控制', '启用商品自动拆零', '否') <> '是'
       or not exists (select from tmp_pos_mxls l join chlspdymx c on c.chlsp_spid = l.spid
                      where l.lshh = SBP_ls_ChaiLing_ShouKuan.lshh) then
        return;
    end if;
    perform lock_bill(lshh);
    if is_paid(lshh) then
        return;
    end if;
    for lack in select p.zhhsp_spid, p.chlsp_spid, least(p.wanted, p.closed) as packs from packs_to_open(lshh) p
    where p.closed > 0 loop
        if split_pack(lack.zhhsp_spid, lack.packs, fdbs, lshh) > 0 then
            perform spread_till_lines(lshh, lack.chlsp_spid);
        end if;
    end loop;
end $$;
