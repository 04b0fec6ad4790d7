-- Debts, settlements, prepayments and invoices, with the invariants behind each step.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set goods SPH00000001
\set hall HWI00000001
update mchk set xsxde = 0;
select min(dwbh) as one, max(dwbh) as two from mchk where dwbh <> 'DWI00010000' \gset
select save('120', jsonb_build_object('dwbh', :'one', 'hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 100, 'hshj', 10, 'hw', :'hall')));
select save('220', jsonb_build_object('dwbh', :'one'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 10, 'hshj', 20, 'hw',
                                                 :'hall'))) as first \gset
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 20, 'hw',
                                                 :'hall'))) as second \gset

-- What the settlement window leaves in its work tables.
create function choose(number text, share numeric default 1) returns void
language sql as $$
    insert into tmp_js_mxls (clientid, djbh, recnum, dwbh, hsje, yisfje, jiesje)
    select 'PC1', djbh, dj_sn, dwbh, hsje, yisfje, round((hsje - yisfje) * share, 2) from mxysyf where djbh = number;
$$;
create function pay(book text, amount numeric, rate numeric default 100) returns void
language sql as $$ insert into tmp_jsmxk (clientid, jsfsid, jsfsbh, sjsz, jskl)
    select 'PC1', jsfsid, jsfsbh, amount, rate from zhbuzl where jsfsbh = book $$;
create function clear() returns void
language sql as $$ delete from tmp_js_mxls; delete from tmp_jsmxk $$;

select bqye as bank from zhbuzl where jsfsbh = '102' \gset
select choose(:'first', 0.5), pay('102', 95);
select refused(format($c$select SBP_js_dj('240', 'XSJ', %L, clientid => 'PC1')$c$, :'one'), '1',
               '应收付 100.00 元，实际收支却是 95.00 元');
update tmp_jsmxk set cysyfk = 100, jskl = 95;
select djbh_new as part from SBP_js_dj('240', 'XSJ', :'one', clientid => 'PC1') \gset
select after('settlement with a discount');
select expect('still owed', (select yshye from mchk where dwbh = :'one'), 100.00);
select expect('bank', (select bqye - :bank from zhbuzl where jsfsbh = '102'), 95.00);
select expect('a repeat settles nothing', (select djbh_new from SBP_js_dj('240', 'XSJ', :'one', clientid => 'PC1')),
              :'part'::text);
select clear();

-- No other sum than what is settled.
create function settled_with(share numeric, payments text) returns void
language plpgsql as $$
begin
    perform clear(), choose((select min(djbh) from cwk where djbs = 'XSA'), share);
    perform pay('102', p[1], coalesce(p[2], 100))
        from unnest(string_to_array(payments, ' ')) t, cast(string_to_array(t, '*') as numeric[]) p;
    perform SBP_js_dj('240', 'XSJ', clientid => 'PC1');
end $$;
select refused(format('select settled_with(%L, %L)', share, payments), '1', '收支')
from (values (0.5, '5000'), (0.5, '99'), (0.5, '50.01'), (0.5, '49'), (0.5, '-50'), (0.5, '80 -30'), (0.5, '40 9'),
      (0.5, '')) t(share, payments);

select clear(), choose(:'first', 0.5), pay('102', 22600, 22600);
update tmp_jsmxk set cysyfk = 100;
select refused(format($c$select SBP_js_dj('240', 'XSJ', %L, clientid => 'PC1')$c$, :'one'), '1', '结算扣率只能是 0 到 100');
select clear();

-- Two workstations listed the same line: the second is refused.
select choose(:'first'), pay('102', 100);
update tmp_js_mxls set yisfje = 0;
select refused(format($c$select SBP_js_dj('240', 'XSJ', %L, clientid => 'PC1')$c$, :'one'), '3', '重新勾兑');
select clear();

select SBP_jsd_ch('XSJ99999999', :'part', 'XSJ');
select after('settlement reversed');
select expect('bank as before', (select bqye - :bank from zhbuzl where jsfsbh = '102'), 0.00);
select SBP_jsd_ch('XSJ99999999', :'part', 'XSJ');
select expect('shown like a settlement', document_type('XSJ99999999'), '240'::text);
select refused(format($c$select SBP_jsd_ch('XSJ99999998', %L, 'XSJ')$c$, :'part'), '3', '已经冲红');

-- A salesperson's customers at once: one settlement for each, the money shared to the cent, all cheques named.
select choose(:'first'), choose(:'second'), pay('101', 100), pay('102', 150), pay('102', 49.99);
update tmp_jsmxk set zph = sjsz where jsfsbh = '102';
select SBP_js_dj('240', 'XSJ', clientid => 'PC1');
select expect('cheques', (select string_agg(distinct zph, ' ') from zhbuzhye where zph <> ''), '150、49.99'::text);
select after('two customers settled');
select expect('settlements',
              (select string_agg(hsje || ' ' || je, ',' order by djbh) from cwk where djbs = 'XSJ' and dj_chonghong = '否'), '200.00 200.00,100.00 99.99');
select clear();

-- Paid in advance, then used up, never below nothing.
select SBP_dwyfkls(:'two', '', '销售预付款', '102', 60, '测试', call_id => 'c1');
select SBP_dwyfkls(:'two', '', '销售预付款', '102', 60, '测试', call_id => 'c1');
select refused(format('select SBP_dwyfkls(%L, %L, %L, %L, 12.345, %L)', :'two', '', '销售预付款', '102', '测试'), '1',
               '12.345 最多两位小数');
select after('prepayment');
select expect('prepaid', (select xsyfkye from mchk where dwbh = :'two'), 60.00);
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 20, 'hw', :'hall'))) as third \gset
select choose(:'third'), pay('108', 100);
select refused(format($c$select SBP_js_dj('240', 'XSJ', %L, clientid => 'PC1')$c$, :'two'), '5', '只有 60.00 元');
update tmp_jsmxk set sjsz = 50;
update tmp_js_mxls set jiesje = 50;
select djbh_new as advance from SBP_js_dj('240', 'XSJ', :'two', clientid => 'PC1') \gset
select after('prepayment used');
select expect('rest', (select xsyfkye from mchk where dwbh = :'two'), 10.00);
select SBP_jsd_ch('XSJ99999997', :'advance', 'XSJ');
select after('use of the prepayment reversed');
select expect('prepaid again', (select xsyfkye from mchk where dwbh = :'two'), 60.00);
select clear();

-- Partly paid, then taken back on a later day by somebody else: offered once, as what the customer gets back. No more
-- money moves than that.
create function tally(owed numeric default null) returns text
language plpgsql as $$
declare
    offered text;
begin
    perform clear();
    perform offer_to_settle('PC1', 'XSJ', (select dwbh from cwk where djbh = (select min(djbh) from sale)));
    delete from tmp_dj_jsmx where djbh not in (select djbh from sale);
    select string_agg(hsje - yisfje || ' ' || ywy, ',') into offered from tmp_dj_jsmx;
    update tmp_dj_jsmx set jieqing = 1, cysyfk = coalesce(owed, hsje - yisfje), sjsz = coalesce(owed, hsje - yisfje);
    perform spread_settlement('PC1', 'XSJ草');
    update tmp_jsmxk set jsfsid = 'DJS00000002';
    return offered;
end $$;
create temp table sale as
select save('220', jsonb_build_object('dwbh', :'two', 'ywy', '孙悦'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 20, 'hw', :'hall'))) as djbh;
select expect('owed', tally(60), '100.00 孙悦'::text);
select djbh_new as part from SBP_js_dj('240', 'XSJ', :'two', clientid => 'PC1', rq => '2026-12-31') \gset
select expect('of the day on its paper', (select rq from cwk where djbh = :'part'), '2026-12-31'::text);
update cwk set rq = '2026-12-31', ywy = '尹小满' where djbh = (select djbh from sale);
update mxysyf set rq = '2026-12-31' where djbh = (select djbh from sale);
select red_reverse((select djbh from sale));
select expect('to give back', tally(), '-60.00 孙悦'::text);
update tmp_jsmxk set sjsz = -600;
select refused(format($c$select SBP_js_dj('240', 'XSJ', %L, clientid => 'PC1')$c$, :'two'), '1',
               '应收付 -60.00 元，实际收支却是 -600.00 元');
update tmp_jsmxk set sjsz = -60;
select SBP_js_dj('240', 'XSJ', :'two', clientid => 'PC1');
select after('partly paid, taken back, settled');
select expect('nothing open',
              (select sum(hsje - yisfje) from mxysyf where djbh = (select djbh from sale) and jieqing = '否'), null::numeric);
select clear();

-- Half of it is paid, then that half comes back: nothing is left to settle.
update sale set djbh = save('220', jsonb_build_object('dwbh', :'two'),
                            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 20, 'hw', :'hall'),
                                              jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 20, 'hw', :'hall')));
select tally(100);
select SBP_js_dj('240', 'XSJ', :'two', clientid => 'PC1');
select red_reverse((select djbh from sale), array[1]);
select after('the paid half taken back');
select expect('nobody owes anything',
              (select string_agg(distinct jieqing, '') from mxysyf where djbh = (select djbh from sale)), '是');
select clear();

-- Each document at a rate of its own, then one for all of them: 100 at 90, 40 whole, and 98 of that.
create temp table rated as
select save('220', jsonb_build_object('dwbh', c, 'ywy', '一起'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', q, 'hshj', 20, 'hw', :'hall'))) as djbh,
            r as rate
from (values (5, 90, :'two'), (2, 100, :'one')) v(q, r, c);
select offer_to_settle('PC1', 'XSJ', ywy => '一起');
update tmp_dj_jsmx t
set jieqing = 1, jskl = rate, cysyfk = hsje, sjsz = hsje * rate / 100, koulje = hsje * (100 - rate) / 100 from rated
where t.djbh = rated.djbh;
select spread_settlement('PC1', 'XSJ草');
update tmp_jsmxk set jsfsid = 'DJS00000002', jskl = 98;
select refused($c$select SBP_js_dj('240', 'XSJ', clientid => 'PC1')$c$, '1', '应收付 127.40 元，实际收支却是 130.00 元');
update tmp_jsmxk set sjsz = 127.4;
select djbh_new as first_rated from SBP_js_dj('240', 'XSJ', clientid => 'PC1') \gset
select after('settled at rates');
select expect('who got the rate',
              (select string_agg(je::text, ' ' order by djbh) from cwk where djbs = 'XSJ' and djbh >= :'first_rated' and djbh < 'XSJ9'), '39.20 88.20'::text);
select clear();

-- Two people of one name: each gets the share of her own sales.
insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, LoginName)
values ('ZY1', 'ZY1', '张伟', 'zw1'), ('ZY2', 'ZY2', '张伟', 'zw2');
insert into DAT_ZhiYuan_Pay (ZhyID, ZhyCode, ZhyName, TiChengRate)
values ('ZY1', 'ZY1', '张伟', 10), ('ZY2', 'ZY2', '张伟', 10);
select save('220', jsonb_build_object('dwbh', :'two', 'ywy', '张伟', 'ywyid', id),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', q, 'hshj', 11.3, 'hw', :'hall')))
from (values ('ZY1', 10), ('ZY2', 30)) v(id, q);
create function make_sheet() returns text
language sql as $$
    select SPZhiYuan_PaySheetCreate('PC1', '2027-01', '', to_char(current_date, 'yyyy-mm-dd'),
                                    to_char(current_date, 'yyyy-mm-dd'));
    select string_agg(TiCheng::numeric(14, 2)::text, ' ' order by ZhyCode) from temp_ZhiYuan_PaySheetDetail
    where ZhyName = '张伟';
$$;
select expect('shares', make_sheet(), '10.00 30.00'::text);
select offer_to_settle('PC1', 'XSJ', ywy => '张伟', ywyid => 'ZY2');
select expect('only her own customers are settled',
              (select string_agg(hsje::text, ' ') from tmp_dj_jsmx where clientid = 'PC1'), '339.00'::text);
select save('220', jsonb_build_object('dwbh', :'two', 'ywy', '张伟', 'ywyid', 'admin'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 11.3, 'hw', :'hall')));
select refused('select make_sheet()', '1', '10.00 元销售额分不清是谁的');

-- Only books that hold money take it; the others change what they stand for.
select refused(format('update zhbuzl set %s = ''是'' where jsfsbh = %L', c, b), '1', '不是资金账簿')
from (values ('iskzf', '135'), ('isno_yfk', '135'), ('iskzf', '113'), ('iskzf', '203'), ('iskzf', '511'),
      ('isno_yfk', '108')) v(c, b);

-- Books that postings need stay under their codes; others may change.
select refused($c$update zhbuzl set jsfsbh = '1130' where jsfsbh = '113'$c$, '1', '系统记账要用这个账簿');
select refused($c$delete from zhbuzl where jsfsbh = '203'$c$, '1', '系统记账要用这个账簿');
select refused(format('update zhbuzl set %s = %L where kind = ''cash''', c, v), '1', '收款台每一单都要用“现金”')
from (values ('iskzf', '否'), ('isnode', '否'), ('IsNo_MobilePay', '是')) w(c, v);
insert into zhbuzl (jsfsid, jsfsbh) values ('own', '900');
update zhbuzl set jsfsbh = '901' where jsfsid = 'own';
select expect('a book of the shop', (select jsfsbh from zhbuzl where jsfsid = 'own'), '901'::text);
delete from zhbuzl where jsfsid = 'own';
select expect('and gone', (select count(*) from zhbuzl where jsfsid = 'own'), 0::bigint);

-- An invoice covers no more than the document, and has a number of its own.
insert into temp_Invoice_Records (clientid, djbh, dwbh, hsje, NoIssueInvoiceAmount)
values ('PC1', :'third', :'two', 100, 60);
select SBP_InvoiceRecord_Save('PC1', 'FPH', 'WWW', 'A', :'two', 'F1', '', '测试');
insert into temp_Invoice_Records (clientid, djbh, dwbh, hsje, NoIssueInvoiceAmount)
values ('PC1', :'third', :'two', 100, 60);
select refused(format($c$select SBP_InvoiceRecord_Save('PC1', 'FPH', 'WWW', 'A', %L, 'F2', '', '测试')$c$, :'two'), '3',
               '未开票金额不足');
select refused(format($c$select SBP_InvoiceRecord_Save('PC1', 'FPH', 'WWW', 'A', %L, 'F1', '', '测试')$c$, :'two'), '3',
               '发票号重复');
insert into temp_Invoice_Records (clientid, djbh, dwbh, NoIssueInvoiceAmount) values ('PC1', 'JHA1', :'two', 1);
select refused(format($c$select SBP_InvoiceRecord_Save('PC1', 'FPH', 'WWW', 'A', %L, 'F2', '', '测试')$c$, :'two'), '1',
               '不能开在一张发票里');

-- What comes back after its invoice needs a negative one, which has nothing else on it.
select save('220', jsonb_build_object('dwbh', :'one'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 3.33, 'hw', :'hall'),
                              jsonb_build_object('spid', :'goods', 'shl', 5, 'hshj', 7, 'hw', :'hall'))) as sold \gset
select add_to_invoice('PC4', :'sold'), save_invoice('PC4', 'F3', '销', '2027-01-01');
select red_reverse(:'sold', '{1}');
select expect('to invoice', (select is_fpwc from cwk where djbh = :'sold'), '否');
select add_to_invoice('PC4', :'sold');
select expect('on it',
              (select string_agg(shl || ' ' || hsje, ', ') from temp_fapiao_mx where clientid = 'PC4' and xzflag = 1), '-3 -9.99');
select save_invoice('PC4', 'F4', '销', '2027-01-01');
select expect('invoiced', (select is_fpwc from cwk where djbh = :'sold'), '是');
select add_to_invoice('PC4', :'sold');
select refused($c$select save_invoice('PC4', 'F5', '销', '2027-01-01')$c$, '1', '没有选择要开票的商品明细');

-- Nor does an invoice that was begun earlier have what was taken back since.
select save('220', jsonb_build_object('dwbh', :'one'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 2, 'hshj', 3, 'hw', :'hall'))) as begun \gset
select add_to_invoice('PC5', :'begun');
select red_reverse(:'begun', '{1}');
select refused($c$select save_invoice('PC5', 'F6', '销', '2027-01-01')$c$, '3', '在选择以后已经冲红');

-- What corrects a price is on the paper with its amount, but has no pieces of its own.
insert into temp_fapiao_mx (clientid, djbh, dj_sn, shl, hsje)
values ('PC3', 'XSA1', 1, 4, 80), ('PC3', 'XSB1', 1, 4, -4);
select expect('pieces and amount', (select sum(shl) || ' ' || sum(hsje) from printed_invoice('PC3')), '4 76');
\o
select * from faults;
