-- Locks all that these paid bills, or one that is being paid, will touch: the bills themselves, the sales that they
-- refund, their member cards, those that pay and those given, their goods. Which sales wait and which are posted is
-- asked once the bills are held: until then another till or the day's closing may post them.
create or replace function lock_waiting_bills(bills text[], cards text[] default '{}') returns void
language plpgsql set plan_cache_mode = force_generic_plan as $$
declare
    slips constant text[] := array(select t.sale_xiaoph from tmp_pos_mxls t
                                   where t.lshh = any (bills) and t.sale_xiaoph <> ''
                                   union select p.sale_xiaoph from pos_mxls p
                                   where p.lshh = any (bills) and p.sale_xiaoph <> '');
    waiting text[] := bills;
    sales text[];
    goods text[];
begin
    if slips <> '{}' then
        waiting := waiting || array(select m.lshh from pos_mast m where m.xiaoph = any (slips));
    end if;
    perform from pos_mast m where m.lshh = any (waiting) order by m.lshh for update;
    if slips <> '{}' then
        sales := array(select m.djbh from retmast m where m.xiaoph = any (slips));
    end if;
    goods := array(select t.spid from tmp_pos_mxls t where t.lshh = any (bills)
                   union select p.spid from pos_mxls p where p.lshh = any (waiting));
    cards := cards || array(select t.cardid from tmp_pos_mast t where t.lshh = any (bills) and t.cardid <> ''
                            union all select j.cardid from tmp_pos_jels j where j.lshh = any (bills) and j.cardid <> ''
                            union all select p.cardid from pos_mast p where p.lshh = any (waiting) and p.cardid <> '');
    perform lock_for_posting('', coalesce(sales, '{}'), cards, goods);
end $$;
