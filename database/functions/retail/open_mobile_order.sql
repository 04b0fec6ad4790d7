-- The order that pays a bill, or gives the money of `origin` back. As long as it is undecided the same one is given
-- again, so that nobody pays twice; after a refusal there is a new number, where the provider wants one. Behind the
-- bill's number stands the mark of the shop: others of the merchant, which don't know each other, count their bills in
-- the same way.
create or replace function open_mobile_order(lshh text, money numeric, PayName text, username text default '',
                                             origin text default '')
returns DAT_MobilePayOrder language plpgsql as $$
declare
    bill tmp_pos_mast;
    mine DAT_MobilePayOrder;
    refusals integer;
    oldest bigint; -- of the lines
    newest bigint;
begin
    if money < 0 then
        perform SBP_ls_rq_check(lshh, '', '814'); -- another till may have given it back since the checkout opened
    end if;
    select * into bill from tmp_pos_mast m where m.lshh = open_mobile_order.lshh for update;
    if not found or is_paid(lshh) then
        perform refuse(3, '这张小票已经收款或不存在，请重新开单');
    end if;
    mine := mobile_order(lshh);
    if mine.money <> open_mobile_order.money then
        perform refuse(6, format('这张小票已有一笔移动支付 %s 元（%s），请等待它的结果，或改用其他收款方式', mine.money, mine.state));
    elsif mine.order_sn is null then
        select min(l.RowID), max(l.RowID) into oldest, newest from tmp_pos_mxls l where l.lshh = bill.lshh;
        select count(*) into refusals from DAT_MobilePayOrder o
        where o.lshh = bill.lshh and (o.PayName <> '付呗' or o.state <> '未付' or o.line < oldest);
        insert into DAT_MobilePayOrder as o (order_sn, lshh, djbh, ktid, fdbs, line, money, origin, PayName, username)
        values (concat_ws('_', bill.djbh, nullif(own_branch(), 'WWW'), nullif(refusals, 0)), bill.lshh, bill.djbh,
                bill.sktid, bill.fdbs, newest, open_mobile_order.money, open_mobile_order.origin,
                open_mobile_order.PayName, open_mobile_order.username)
        on conflict (order_sn) do update set state = '待付', line = excluded.line, money = excluded.money, message = '',
        CreateDateTime = clock_timestamp()
        returning * into mine;
    end if;
    return mine;
end $$;
