-- The goods of paid bills that still wait leave the stock, oldest bill first: those of `most` bills, or of all. Answers of
-- how many. Whoever closes a day calls it until less than a portion is left, each time in a transaction of its own, so that
-- a till waits for one portion at most; what an interruption leaves is there for the next closing.
create or replace function close_bills(jzid text, fdbs text, most integer default null) returns integer
language plpgsql as $$
declare
    bills text[];
    sales text[];
    cards text[];
    goods text[];
begin
    -- Database::hold takes the same lock for a closing in many portions.
    if not pg_try_advisory_xact_lock(hashtextextended('retail day closing', 0)) then
        perform refuse(4, '另一台电脑正在做零售日清，请等它完成');
    end if;
    bills := array(select m.lshh from pos_mast m
                   where coalesce(close_bills.fdbs, '') in ('', m.fdbs) and (close_bills.jzid ~ '^\**$' or m.jzid = close_bills.jzid)
                   order by m.lshh limit most);
    -- All at once and in the order of every posting, or a till and the closing would wait for each other.
    perform from tmp_pos_mast m where m.lshh = any (bills) order by m.lshh for update;
    perform from pos_mast m where m.lshh = any (bills) order by m.lshh for update;
    sales := array(select r.djbh from retmast r where r.xiaoph in
                   (select l.sale_xiaoph from pos_mxls l where l.lshh = any (bills) and l.sale_xiaoph <> ''));
    cards := array(select distinct m.cardid from pos_mast m where m.lshh = any (bills) and m.cardid <> '');
    goods := array(select distinct l.spid from pos_mxls l where l.lshh = any (bills));
    perform lock_for_posting('', sales, cards, goods || array(select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = any (goods)));
    perform post_bill(b) from unnest(bills) with ordinality u(b, place) order by u.place;
    return cardinality(bills);
end $$;
