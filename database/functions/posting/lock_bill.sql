-- Locks all that a retail bill will touch, whichever step of the checkout comes first: the bill (named by lshh or djbh),
-- its member card, those that pay and those given, its goods with the packs that may be split for them, and the sale that it refunds.
create or replace function lock_bill(bill text, cards text[] default '{}') returns void
language plpgsql as $$
declare
    key text;
    slips text[];
    sales text[];
    waiting text[];
    goods text[];
begin
    select m.lshh into key from tmp_pos_mast m where m.lshh = bill or m.djbh = bill limit 1;
    if key is null then
        select m.lshh into key from pos_mast m where m.lshh = bill or m.djbh = bill limit 1;
    end if;
    select array_agg(distinct l.sale_xiaoph) into slips
    from (select t.sale_xiaoph from tmp_pos_mxls t where t.lshh = key
          union all select p.sale_xiaoph from pos_mxls p where p.lshh = key) l where l.sale_xiaoph <> '';
    if slips is not null then
        select array_agg(m.djbh) into sales from retmast m where m.xiaoph = any (slips);
        select array_agg(m.lshh) into waiting from pos_mast m where m.xiaoph = any (slips);
    end if;
    waiting := waiting || key;
    select array_agg(l.spid) into goods
    from (select t.spid from tmp_pos_mxls t where t.lshh = key
          union all select p.spid from pos_mxls p where p.lshh = any (waiting)) l;
    goods := goods || array(select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = any (goods));
    cards := cards || array(select t.cardid from tmp_pos_mast t where t.lshh = key and t.cardid <> ''
                            union all select j.cardid from tmp_pos_jels j where j.lshh = key and j.cardid <> ''
                            union all select p.cardid from pos_mast p where p.lshh = any (waiting) and p.cardid <> '');
    perform lock_for_posting(coalesce(key, bill), coalesce(sales, '{}'), cards, coalesce(goods, '{}'));
end $$;
