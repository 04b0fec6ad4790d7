-- Every answer of a payment provider at every moment at which a till can die: what the provider has, the account book and
-- the payments listed agree, and nothing stays undecided.
\ir posting/invariants.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null

-- The provider knows the truth. It pays: paid, refused, slow (at the third question), silent (paid, but the first answers
-- are lost), late (after the till gave up), never.
create table provider (order_sn text primary key, money numeric, kind text, asked integer default 0,
                       is_paid boolean default false);
create function provider_pay(sn text, money numeric, kind text) returns text language plpgsql as $$
begin
    insert into provider values (sn, money, kind, 0, money < 0 or kind in ('paid', 'silent')) on conflict do nothing;
    return case when money < 0
        or kind = 'paid' then '已付' when kind = 'refused' then '未付' when kind = 'silent' then '' else '等待' end;
end $$;
create function provider_ask(sn text) returns text language plpgsql as $$
declare g provider;
begin
    update provider
    set asked = asked + 1, is_paid = is_paid or (kind = 'slow' and asked >= 2) or (kind = 'late' and asked >= 12)
    where order_sn = sn returning * into g;
    return case when g.is_paid then '已付' when g.kind = 'refused' or g.kind = 'never' and g.asked > 15 then '未付'
                when g.kind = 'silent' and g.asked < 3 then '' else '等待' end;
end $$;

create function submit(bill text) returns void language plpgsql as $$
begin
    perform SBP_ls_rq_check(bill, 'LSA', '810');
    perform SBP_ls_rq_submit(bill, 'LSA', (select djbh from tmp_pos_mast where lshh = bill), '810', '', 'WWW');
    perform SBP_ls_rq_cjkc_new('810', bill, 'LSA', 'WWW');
end $$;

-- One bill by phone. The till dies: 1 before the order is written, 2 before the provider is asked, 3 before the answer is
-- read, 4 before the bill is posted, 5 while it is, 6 after it.
create function sell(kind text, death integer) returns text language plpgsql as $$
declare
    bill constant text := open_bill();
    due numeric;
    mine DAT_MobilePayOrder;
    said text;
    state text;
begin
    perform scan(bill, '01020001', 1);
    due := (select round(sum(sshje), 1) from tmp_pos_mxls where lshh = bill);
    update tmp_pos_jels set shkje = due, sshje = due where lshh = bill and jsfsmch = '移动支付';
    update tmp_pos_mast m set sshje = due, moling = (select sum(sshje) from tmp_pos_mxls where lshh = bill) - due
    where lshh = bill;
    perform SBP_ls_rq_check(bill, 'LSA', '810');
    if death = 1 then return bill; end if;
    mine := open_mobile_order(bill, due, '收钱吧');
    if death = 2 then return bill; end if;
    said := provider_pay(mine.order_sn, due, kind);
    if death = 3 then return bill; end if;
    state := hear_mobile_order(mine.order_sn, said);
    for i in 1 .. 10 loop
        exit when state <> '待付';
        state := hear_mobile_order(mine.order_sn, provider_ask(mine.order_sn));
    end loop;
    if death = 4 or state <> '已付' then return bill; end if;
    if death = 5 then
        begin
            perform submit(bill);
            raise 'the connection is lost';
        exception when others then return bill;
        end;
    end if;
    perform submit(bill);
    return bill;
end $$;

-- The next start, and the hours after it.
create function settle(choice text default '入账') returns void language plpgsql as $$
declare
    o record;
    back DAT_MobilePayOrder;
begin
    for step in 1 .. 60 loop
        select * into o from open_mobile_orders where ktid = 'LSA' and todo <> '人工' limit 1;
        exit when not found;
        if step = 25 then update DAT_MobilePayOrder set CreateDateTime = CreateDateTime - interval '1 hour'; end if;
        if o.todo = '再问' then
            if o.money < 0 then perform provider_pay(o.order_sn, o.money,
                                                     'paid'); end if; -- the same number: the same refund
            perform hear_mobile_order(o.order_sn, coalesce(provider_ask(o.order_sn), '未付'));
        elsif o.todo = '入账' and choice = '入账' then
            perform submit(o.lshh);
        else
            back := give_back_mobile_order(o.order_sn);
            perform hear_mobile_order(back.order_sn, provider_pay(back.order_sn, back.money, 'paid'));
        end if;
    end loop;
end $$;

create function takings() returns numeric
language sql as $$ select coalesce(sum(zengjje - jiansje), 0) from zhbuzhye join zhbuzl using (jsfsid)
    where jsfsmch = '移动支付' $$;

create function scene(kind text, death integer, choice text) returns void language plpgsql as $$
declare
    before constant numeric := takings();
    stocked constant numeric := stock('01020001');
    bill text;
    booked numeric;
begin
    delete from provider;
    delete from DAT_MobilePayDetail;
    delete from DAT_MobilePayOrder;
    bill := sell(kind, death);
    perform settle(choice);
    booked := takings() - before;
    perform expect(format('%s, dead at %s, %s: at the provider', kind, death, choice),
                   (select coalesce(sum(money), 0) from provider where is_paid), booked);
    perform expect(format('%s, dead at %s, %s: listed', kind, death, choice),
                   (select coalesce(sum(PayMoney), 0) from DAT_MobilePayDetail), booked);
    perform expect(format('%s, dead at %s, %s: goods', kind, death, choice), stocked - stock('01020001'),
                   (booked > 0)::integer::numeric);
    perform expect(format('%s, dead at %s, %s: undecided', kind, death, choice),
                   (select count(*) from open_mobile_orders), 0::bigint);
end $$;
select format('select scene(%L, %s, %L)', kind, death, choice)
from unnest('{paid,refused,slow,silent,late,never}'::text[]) kind, generate_series(0, 6) death,
    unnest('{入账,退回}'::text[]) choice \gexec

create function orders(bill text) returns text
language sql as $$
    select string_agg(replace(o.order_sn, m.djbh, '') || o.state || o.money, ' ' order by o.order_sn)
    from (select djbh from tmp_pos_mast where lshh = bill) m join DAT_MobilePayOrder o using (djbh)
$$;

-- No answer, so the customer pays cash; then the payment turns out paid, and goes back.
select sell('late', 4) as bill \gset
select pay(:'bill'), settle();
select expect('paid twice', orders(:'bill'), '退回16.8 T入账-16.8');

-- Said twice, refused after paid, pressed again: one payment, one number. Another sum has to wait.
select sell('paid', 4) as bill \gset
select order_sn from mobile_order(:'bill') \gset
select hear_mobile_order(:'order_sn', '已付'), hear_mobile_order(:'order_sn', '未付');
select expect('said twice', (select count(*) from DAT_MobilePayDetail where djbh = :'order_sn'), 1::bigint);
select expect('pressed again', (open_mobile_order(:'bill', 16.8, '收钱吧')).order_sn, :'order_sn');
select refused(format('select open_mobile_order(%L, 10, %L)', :'bill', '收钱吧'), '6', '已有一笔移动支付');

-- A payment pays one bill, whatever a provider answers to the next one.
select sell('never', 4) as other \gset
select hear_mobile_order(:'order_sn', '已付', 'T1');
select expect('paid already', hear_mobile_order((mobile_order(:'other')).order_sn, '已付', 'T1'), '待付');
delete from tmp_pos_mxls where lshh = :'other';
delete from DAT_MobilePayOrder where lshh = :'other';

-- The provider doesn't give the money back: somebody has to settle it.
select sell('paid', 4) as bill \gset
select order_sn from mobile_order(:'bill') \gset
select pay(:'bill'), hear_mobile_order((give_back_mobile_order(:'order_sn')).order_sn, '未付', message => '余额不足');
select expect('by hand', (select todo from open_mobile_orders where order_sn = :'order_sn'), '人工');
select hear_mobile_order(:'order_sn' || 'T', '已付');
select expect('given back after all', orders(:'bill'), '退回16.8 T入账-16.8');

-- Another till sells the last piece meanwhile: whoever has paid gets his bill.
update Store_pihao_pici set shl = 0 where spid = (select spid from spkfk where spbh = '01020001');
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
select submit(:'bill');
select expect('posted without stock', is_paid(:'bill'), true);
update gsetup set shurz = '是' where shezmc = '允许零售负库存';

-- The goods that were to be paid have gone from the bill, or others have come: nobody gets them for that money.
select sell('paid', 4) as bill \gset
update tmp_pos_mxls set sshje = sshje + 1 where lshh = :'bill';
select refused(format('select submit(%L)', :'bill'), '1', '不一致');
delete from tmp_pos_mxls where lshh = :'bill';
select expect('left alone', (select todo from open_mobile_orders where lshh = :'bill'), '退回');

-- A slip whose customer pays by phone is left and taken up again: it is the same bill. Paid at another till, it needs that
-- money no more.
select open_bill('813', 'LHJ') as slip \gset
select scan(:'slip', '01020001');
select SBP_ls_rq_huajia(:'slip', 'LSA', '');
select lshh_new as bill from SBP_ls_huajia_jiesuan(:'slip', 'LSA', 'WWW', 'ZYI00000009') \gset
select hear_mobile_order((open_mobile_order(:'bill', 16.8, '收钱吧')).order_sn, '已付');
select expect('taken up again', (SBP_ls_huajia_jiesuan(:'slip', 'LSA', 'WWW', 'ZYI00000009')).lshh_new, :'bill');
select refused(format('select SBP_ls_rq_huajia(%L, %L, %L)', :'slip', 'LSA', ''), '4', '正在收款');
select pay(lshh_new) from SBP_ls_huajia_jiesuan(:'slip', 'LSB', 'WWW', 'ZYI00000010');
select expect('paid elsewhere', (select todo from open_mobile_orders where lshh = :'bill'), '退回');

-- Goods come back, and the money goes to the phone. Begun again it is the same refund, and nobody pays it in cash, too. The
-- till dies before it is posted: its bill stays.
select sell('paid', 6) as bill \gset
select xiaoph as slip, djbh from retmast where lshh = :'bill' \gset
insert into temp_posRefundmxls (RowGuid, clientid, xiaoph, plh, spbh, spmch, shl)
select new_guid(), 'X', :'slip', plh, spbh, spmch, 1 from retmxls where lshh = :'bill';
select lshh_new as refund from SBP_ls_pos_RefundTally('X', :'slip', 'LSA', 'Z', '', 'WWW') \gset
select lshh_new as late from SBP_ls_pos_RefundTally('X', :'slip', 'LSB', 'Z', '', 'WWW') \gset
update tmp_pos_jels set sshje = -16.8 where lshh = :'refund' and jsfsmch = '移动支付';
select order_sn from open_mobile_order(:'refund', -16.8, '收钱吧', '', :'djbh') \gset
select refused(format('select pay(%L)', :'late'), '3', '手机退款');
select expect('begun again', (SBP_ls_pos_RefundTally('X', :'slip', 'LSA', 'Z', '', 'WWW')).lshh_new, :'refund');
select refused(format('select SBP_ls_pos_RefundTally(%L, %L, %L, %L, %L, %L)', 'X', :'slip', 'LSB', 'Z', '', 'WWW'),
               '3', '手机退款');
select refused(format('select pay(%L)', :'refund'), '6', '已经提交');
select hear_mobile_order(:'order_sn', '已付');
select expect('left to do', (select string_agg(todo || money, ' ') from open_mobile_orders where lshh = :'refund'),
              '入账-16.8');
select expect('listed',
              (select mch_ori_order_no || ' ' || sshje || ' ' || pay_method from DAT_MobilePayDetail where PayMoney = -16.8 and djbh like 'XSQ%'),
              :'djbh' || ' -16.8 ');

-- Another shop of the merchant counts its bills in the same way.
alter table Chain_Info_FenDian disable trigger keep_used_branch_marks;
update Chain_Info_FenDian set fdbs = 'ABC';
select sell('paid', 4) as bill \gset
select expect('the mark of the shop', orders(:'bill'), '_ABC已付16.8');
\o
select * from faults;
