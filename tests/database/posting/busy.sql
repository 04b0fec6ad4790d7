-- A busy shop: each call does one thing that somebody in it might do at this moment, on the same few goods, partners and
-- cards as everybody else. What the rules refuse is part of the day.
create table steps (what text, refused text);
create table busy_goods as select spid, spbh from spkfk where spbh in
    (select spbh from spkfk join spkfjc using (spid) where kcshl > 20 and lshj < 100 order by spbh limit 150);
create table busy_partners as select dwbh from mchk where dwbh <> 'DWI00010000' order by dwbh limit 8;
create table busy_cards as select CardCode, CardID from Base_Info_Card where CardCode like '7%' limit 5;
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
update mchk set xsxde = 0;
alter table spkfk disable trigger keep_stocked_goods;
update spkfk set chbjs = '个别计价' where spbh like '%3';
update spkfk set jingd = '联营' where spid in (select spid from busy_goods order by md5(spid) limit 2);
alter table spkfk enable always trigger keep_stocked_goods;

create function any_of(most integer) returns integer language sql volatile as $$
    select 1 + floor(random() * most)::integer $$;
create function some_goods(most integer) returns setof busy_goods
language plpgsql as $$
declare
    count constant integer := any_of(most);
begin
    return query select * from busy_goods order by random() limit count;
end $$;

create function some_lines(most integer, price numeric, more text default '{}', pieces integer default 5) returns jsonb
language sql volatile as $$
    select jsonb_agg(jsonb_build_object('spid', spid, 'shl', any_of(pieces), 'hshj',
                                        round((price * (0.8 + random() * 0.4))::numeric, 2), 'hw',
                                        'HWI00000001') || more::jsonb)
    from some_goods(most);
$$;

create function at_the_till() returns void
language plpgsql as $$
declare
    bill constant text := open_bill();
    member constant text :=
    case when random() < 0.3 then (select CardCode from busy_cards order by random() limit 1) else '' end;
begin
    perform scan(bill, spbh, any_of(3)) from some_goods(8);
    perform pay(bill, case when member <> ''
                and random() < 0.5 then '{"储值卡": 5}' else '{}' end::jsonb, member, at_once => random() < 0.8);
end $$;

-- Clerks price slips, and change those that wait; cashiers take them. What a doctor has prescribed others want, too.
create table busy_prescriptions as
select 'CFD' || row_number() over (order by spbh) as djbh, spid, spbh from (select * from busy_goods limit 20) g;
insert into GSP_ChuFang_hz (djbh) select djbh from busy_prescriptions;
insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl) select djbh, 1, spid, 1 from busy_prescriptions;
create function price_slip() returns void
language plpgsql as $$
declare
    bill constant text := open_bill('813', 'LHJ');
    slip constant text := (select xiaoph from tmp_pos_mast_hj where random() < 0.5 order by random() limit 1);
    prescription busy_prescriptions;
begin
    select * into prescription from busy_prescriptions where slip is null order by random() limit 1;
    if slip is not null then
        perform SBP_ls_huajia_djtiqu('813', 'LHJ', bill, 'LSA', '', slip, 'WWW');
        delete from tmp_pos_mxls l where l.lshh = bill and random() < 0.5;
    elsif random() < 0.5 then
        perform take_prescription(prescription.djbh, bill);
        perform scan(bill, prescription.spbh);
    end if;
    perform scan(bill, spbh, any_of(3)) from some_goods(4);
end $$;
create function finish_slip(type text) returns void
language plpgsql as $$
declare
    bill constant text := (
        select m.lshh from tmp_pos_mast m left join tmp_pos_mast_hj s on s.lshh = m.lshh_hj
        where m.djlx = type and case type when '810' then s.lshh is not null
                                          else not exists (select from pos_mast_hj h where h.lshh = m.lshh) end
        order by random() limit 1);
begin
    if type = '810' then
        perform pay(bill);
    else
        perform hand_over_slip(bill, (select jsonb_build_object('sshje', sum(l.sshje)) from tmp_pos_mxls l
                                      where l.lshh = bill));
    end if;
end $$;

create function bring_back() returns void
language plpgsql as $$
declare
    sale sold_bills;
begin
    select * into sale from sold_bills where djlx = '810' and sshje > 0 order by lshh desc offset any_of(30) limit 1;
    if found then
        delete from temp_posRefundmxls where clientid = pg_backend_pid()::text;
        insert into temp_posRefundmxls
        select r.* from SBP_ls_pos_RefundSelect(sale.rq, '小票号', sale.xiaoph, 'WWW') r limit 2;
        update temp_posRefundmxls set clientid = pg_backend_pid()::text, shl = 1
        where xiaoph = sale.xiaoph and clientid = '';
        perform SBP_ls_pos_RefundTally(pg_backend_pid()::text, sale.xiaoph, 'LSA', 'ZYI00000009', '早班', 'WWW');
    end if;
end $$;

create function give_back() returns void
language sql as $$
    select pay(lshh, at_once => random() < 0.5)
    from (select lshh from tmp_pos_mast where djlx = '814' and not is_paid(lshh) order by random() limit 1) refund;
$$;

-- One of the last purchases gets dearer.
create function agree_price() returns void
language plpgsql as $$
declare
    bought record;
begin
    select c.dwbh, to_jsonb(l) as line, p.price, p.quantity into bought
    from (select * from cwk where djbs = 'JHA' and dj_chonghong = '否' order by djbh desc offset any_of(10) limit 1) c
    join ywmxk l using (djbh) cross join standing_prices(l.djbh, l.dj_sn) p where l.is_chonghong = '否' limit 1;
    if found then
        perform save('117', jsonb_build_object('dwbh', bought.dwbh),
                     jsonb_build_array(bought.line || jsonb_build_object(
            'xgdjbh', bought.line -> 'djbh', 'recnum', bought.line -> 'dj_sn', 'yhshj', bought.price, 'nhshj',
            bought.price + 1.13, 'shl', bought.quantity, 'hshj', 1.13, 'hsje', round(1.13 * bought.quantity, 2), 'je',
            bought.quantity)));
    end if;
end $$;

create function count_some() returns void
language plpgsql as $$
declare
    sheet constant text := next_number('CPD');
begin
    insert into pdhz (djbh, djbs, djlx, hw) values (sheet, 'CPD', '324', 'HWI00000001');
    insert into pdmx (djbh, dj_sn, hw, spid, pihao, pdbz)
    select sheet, row_number() over (), 'HWI00000001', spid, '', '是' from some_goods(5);
    perform lock_for_posting(sheet, spids => array(select spid from pdmx where djbh = sheet));
    update pdmx m set (pihao, psshl, psje) = (
        select b.pihao, d.lost, d.lost * b.gebjj from usable_batches('count', m.spid, m.hw, '') b
        cross join lateral (select least(any_of(4) - 2, b.shl - waiting_anywhere(b.spid)) as lost) d
        order by b.shl desc limit 1) where djbh = sheet;
    delete from pdmx where djbh = sheet and (psshl is null or pihao is null);
    perform SBP_PanDian_jizhang(sheet, '测试');
end $$;

create function settle_some() returns void
language plpgsql as $$
declare
    pc constant text := pg_backend_pid()::text;
    line mxysyf;
begin
    select * into line from mxysyf where jieqing = '否' and djbh like 'XS%' order by random() limit 1;
    delete from tmp_js_mxls where clientid = pc;
    delete from tmp_jsmxk where clientid = pc;
    insert into tmp_js_mxls (clientid, djbh, recnum, dwbh, hsje, yisfje, jiesje)
    select pc, djbh, dj_sn, dwbh, hsje, yisfje, hsje - yisfje from mxysyf where djbh = line.djbh and jieqing = '否';
    insert into tmp_jsmxk (clientid, jsfsid, sjsz) select pc, 'DJS00000002', sum(jiesje) from tmp_js_mxls
    where clientid = pc;
    perform SBP_js_dj('240', 'XSJ', line.dwbh, clientid => pc);
end $$;

-- Somebody holds or frees boxes, and corrects their date.
create function judge_some() returns void
language plpgsql as $$
declare
    box Store_pihao_pici;
begin
    select p.* into box from Store_pihao_pici p
    join (select g.spid from busy_goods g union select c.chlsp_spid from chlspdymx c) g using (spid)
    order by p.dangqzht = '合格', random() limit 1;
    perform lock_for_posting('', spids => array[box.spid]);
    update Store_pihao_pici b
    set dangqzht = case b.dangqzht when '合格' then '锁定' else '合格' end, sxrq = to_char(current_date + 400 + any_of(300), 'yyyy-mm')
    where b.GuidPiCi = box.GuidPiCi;
end $$;

create function one_step(seed integer) returns void
language plpgsql as $$
declare
    what text;
    partner text;
    detail text := '';
begin
    perform setseed((seed % 1000000) / 1000000.0);
    partner := (select dwbh from busy_partners order by random() limit 1);
    what := (array['till', 'till', 'till', 'till', 'till', 'till', 'till', 'till', 'refund', 'money back', 'purchase',
                   'purchase', 'sale', 'sale', 'sale', 'return', 'reversal', 'reversal', 'move', 'loss', 'surplus',
                   'count', 'price', 'settlement', 'settlement back', 'pack', 'card', 'close',
                   'month end', 'slip', 'slip', 'slip', 'hand over', 'hand over', 'take slip', 'take slip', 'slip paid',
                   'slip paid', 'slip deleted', 'sales counted', 'batches dropped', 'hold'])[any_of(42)];
    begin
        case what
        when 'till' then perform at_the_till();
        when 'slip' then perform price_slip();
        when 'hand over' then perform finish_slip('813');
        when 'take slip' then
            perform SBP_ls_huajia_jiesuan((select lshh from tmp_pos_mast_hj order by random() limit 1), 'LSA', 'WWW',
                                          'ZYI00000009');
        when 'slip paid' then perform finish_slip('810');
        when 'slip deleted' then
            perform SBP_ls_huajia_BillDelete((select xiaoph from tmp_pos_mast_hj order by random() limit 1));
        when 'refund' then perform bring_back();
        when 'money back' then perform give_back();
        when 'purchase' then perform save('120', jsonb_build_object('dwbh', partner, 'hw', 'HWI00000001'),
                                          some_lines(12, 15, pieces => 50));
        when 'sale' then perform save('220', jsonb_build_object('dwbh', partner), some_lines(8, 25));
        when 'return' then
            perform save('123', jsonb_build_object('dwbh', b.pici_dwID),
                         jsonb_build_array(jsonb_build_object('spid', b.spid, 'shl', any_of(5), 'hshj', 15, 'hw',
                                                              b.hw)))
            from (select p.* from Store_pihao_pici p join busy_goods using (spid) where p.shl > 0
                  order by random() limit 1) b;
        when 'reversal' then perform red_reverse((select djbh from cwk
                                                  where djbs in ('XSA', 'JHA', 'JHC') and dj_chonghong = '否'
                                                  order by djbh desc offset any_of(20) limit 1));
        when 'move' then perform save('314', '{"dchw": "HWI00000001", "drhw": "HWI00000002"}', some_lines(4, 0));
        when 'loss' then perform save('316', '{"hw": "HWI00000001"}', some_lines(3, 0, '{"baosshl": 1, "syje": 5}'));
        when 'surplus' then perform save('317', '{"hw": "HWI00000001"}',
                                         some_lines(3, 0, '{"baoyshl": 1, "syje": -5}'));
        when 'count' then perform count_some();
        when 'price' then perform agree_price();
        when 'settlement' then perform settle_some();
        when 'settlement back' then perform SBP_jsd_ch(next_number('XSJ'),
                                                       (select djbh from cwk where djbs = 'XSJ' and dj_chonghong = '否' order by random() limit 1), 'XSJ');
        when 'pack' then perform split_pack((select zhhsp_spid from chlspdymx order by random() limit 1), 1);
        when 'card' then perform SBP_ls_Card_ChongZhi(next_number('LCZ'),
                                                      (select CardCode from busy_cards order by random() limit 1), 50, 5, '测试', '充值');
        when 'sales counted' then perform count_sales();
        when 'batches dropped' then perform drop_empty_batches('营业大厅');
        when 'hold' then perform judge_some();
        when 'close' then perform SBP_ls_rq('*', 'WWW');
        when 'month end' then
            update jzlsk set jzrq = to_char(cast(jzrq as date) - 1, 'yyyy-mm-dd');      -- a day later
            perform ymjz_proc(to_char(current_date, 'yyyy-mm-dd'), 'M', count(*)::text) from jzlsk;
        end case;
    exception when sqlstate 'RF001' then
        get stacked diagnostics detail = pg_exception_detail;
        detail := detail || ' ' || sqlerrm;
    end;
    insert into steps values (what, detail);
end $$;
