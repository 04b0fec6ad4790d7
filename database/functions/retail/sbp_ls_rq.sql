-- The day's closing: the goods of all paid bills that still wait leave the stock, oldest bill first. A jzid of asterisks
-- means every account. Tills go on selling; what they take in meanwhile waits for the next closing.
create or replace function SBP_ls_rq(jzid text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
declare
    bills text[];
    cards text[];
    goods text[];
begin
    if not pg_try_advisory_xact_lock(hashtext('retail day closing')) then
        perform refuse(4, '另一台电脑正在做零售日清，请等它完成');
    end if;
    bills := array(select m.lshh from pos_mast m
                   where coalesce(SBP_ls_rq.fdbs, '') in ('', m.fdbs) and (SBP_ls_rq.jzid ~ '^\**$' or m.jzid = SBP_ls_rq.jzid)
                   order by m.lshh);
    -- All goods at once and in order, or a till and the closing would wait for each other.
    cards := array(select distinct m.cardid from pos_mast m where m.lshh = any (bills) and m.cardid <> '');
    goods := array(select distinct l.spid from pos_mxls l where l.lshh = any (bills));
    perform lock_for_posting('', cards => cards,
                             spids => goods || array(select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = any (goods)));
    perform post_bill(b) from unnest(bills) with ordinality u(b, place) order by u.place;
    perform write_log('', '零售日清', format('零售日清：%s 张小票', cardinality(bills)), fdbs);
end $$;
