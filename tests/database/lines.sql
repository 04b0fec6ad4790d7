-- Which line another one takes from or takes back, and what that does to prices, money and cents.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set goods SPH00000094
\set hall HWI00000001
update mchk set xsxde = 0;
select min(dwbh) as supplier, max(dwbh) as customer from mchk where dwbh <> 'DWI00010000' \gset
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', :'hall'), (select jsonb_agg(jsonb_build_object(
    'spid', :'goods', 'shl', 100, 'hshj', 5, 'hw', :'hall', 'pihao', p, 'sxrq', '2040-0' || n))
        from string_to_table('A B C D', ' ') with ordinality b(p, n)));

-- Three lines over 20, 30 and 10, paid at once in whole or in part; some are taken back. What they had been paid goes back to
-- the same book, and what stays of the document is what its head says.
create temp table cases (type text, book text, paid numeric, back integer[], kept numeric, open numeric, head text);
insert into cases values
    ('220', '101', 60, '{2}',     30,  0, '30.00 26.55 3.45 30'),
    ('220', '101', 60, '{2,3}',   20,  0, '20.00 17.70 2.30 20'),
    ('220', '102', 60, null,       0,  0, '0.00 0.00 0.00 0'),
    ('220', '101', 40, '{1}',     20, 20, '40.00 35.40 4.60 20'),
    ('220', '101', 40, '{3}',     30, 20, '50.00 44.25 5.75 30'),
    ('228', '108', 60, '{1}',     40,  0, '40.00 35.40 4.60 40'),
    ('120', '101', 60, '{2}',    -30,  0, '30.00 26.55 3.45 30'),
    ('120', '102', 40, null,       0,  0, '0.00 0.00 0.00 0');
select SBP_dwyfkls(:'customer', '', '销售预付款', '102', 500, '测试');

create function stands(type text, book_ text, partner text) returns numeric
language sql as $$
    select case book_ when '108' then (select 500 - xsyfkye from mchk where dwbh = partner)
           else (select bqye from zhbuzl where jsfsbh = book_) end
$$;
create function play(case_ cases, partner text, goods text) returns void
language plpgsql as $$
declare
    before constant numeric := stands(case_.type, case_.book, partner);
    number text;
begin
    number := save(case_.type, jsonb_build_object('dwbh', partner, 'isjs', '是', 'sjsz', case_.paid, 'hw', 'HWI00000001',
                                                  'jsfsid', (select jsfsid from zhbuzl where jsfsbh = case_.book)),
                   (select jsonb_agg(jsonb_build_object('spid', goods, 'shl', q, 'hshj', 10, 'hw', 'HWI00000001', 'pihao', p))
                    from (values (2, 'A'), (3, 'B'), (1, 'C')) l(q, p)));
    set constraints all immediate;
    perform red_reverse(number, case_.back);
    set constraints all immediate;
    set constraints all deferred;
    perform expect(case_::text || ' money', stands(case_.type, case_.book, partner) - before, case_.kept);
    perform expect(case_::text || ' open', (select sum(hsje - yisfje) from mxysyf where djbh = number), case_.open);
    perform expect(case_::text || ' head',
                   (select concat_ws(' ', hsje, je, she, trim_scale(sjsz + coalesce(paid_back(
                       (select max(chonghdjbh) from ywmxk where djbh = number)), 0))) from cwk where djbh = number), case_.head);
    perform expect(case_::text || ' lines',
                   (select string_agg(pihao, '' order by dj_sn) from ywmxk where djbh = number and chonghdjbh <> ''),
                   (select string_agg(pihao, '' order by dj_sn) from ywmxk where djbh = number and chonghdjbh = '' and (case_.back is null or dj_sn = any (case_.back))));
end $$;
select play(c, case c.type when '120' then :'supplier' else :'customer' end, :'goods') from cases c;
select after('paid at once and taken back');

-- What went back has no price any more: 30 bought at 18.50, 10 of them corrected to 17.00, 20 returned at 18.50.
select save('220', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 30, 'hshj', 18.5, 'hw', :'hall', 'pihao',
                                                 'D'))) as sale \gset
select RowGuid as line from ywmxk where djbh = :'sale' \gset
create function prices(number text) returns text
language sql as $$ select string_agg(trim_scale(price) || '*' || trim_scale(quantity), ' ')
    from standing_prices(number, 1) $$;
select save('217', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(jsonb_build_object(
    'spid', :'goods', 'shl', 10, 'yhshj', 18.5, 'nhshj', 17, 'je', -13.27, 'hsje', -15, 'hw', :'hall', 'xgdjbh',
    :'sale', 'recnum', 1))) as cheaper \gset
select expect('corrected', prices(:'sale'), '18.5*20 17*10');
select jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 20, 'hshj', 18.5, 'hw', :'hall', 'xgdjbh', :'sale',
                                            'recnum', 1)) as back \gset
select save('221', jsonb_build_object('dwbh', :'customer'), :'back') as slip \gset
select expect('on its way back', prices(:'sale'), '17*10');
select save('221', jsonb_build_object('dwbh', :'customer'), :'back', :'slip');
select refused(format('select save(%L, %L, %L)', '221', jsonb_build_object('dwbh', :'customer'),
                      jsonb_set(:'back', '{0,shl}', '5')), '3', '按 18.50 元成交的只有 0');
select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid)) as lines
from jxdjmx l where djbh = :'slip' \gset
select refused(format('select save(%L, %L, %L)', '222', jsonb_build_object('dwbh', :'customer'),
                      jsonb_set(:'lines', '{0,hshj}', '18.51')), '3', '不能按 18.51 元退货');
select save('222', jsonb_build_object('dwbh', :'customer'), :'lines') as checked \gset
select save('223', jsonb_build_object('dwbh', :'customer'),
            (select jsonb_agg(to_jsonb(l) || jsonb_build_object('xgdjbh', djbh, 'recnum', dj_sn, 'xgrowguid', RowGuid))
                                                             from jxdjmx l where djbh = :'checked')) as returned \gset
select expect('back', prices(:'sale'), '17*10');
select after('return after a correction');
-- Of goods that went back at the corrected price the correction stands.
select save('221', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(jsonb_build_object(
    'spid', :'goods', 'shl', 1, 'hshj', 17, 'hw', :'hall', 'xgdjbh', :'sale', 'recnum', 1))) as slip \gset
select refused(format('select red_reverse(%L)', :'cheaper'), '3', '按 17.00 元成交的只有 9');
select delete_document(:'slip');
select red_reverse(:'cheaper');
select expect('as sold', prices(:'sale'), '18.5*10');

-- The last price, supplier and date are those of what wasn't taken back.
create temp table prices_ as select * from (values ('220', 22), ('220', 2.2), ('120', 7), ('120', 70)) p(type, price);
create function last_prices() returns text
language sql as $$
    select trim_scale(f.zhjj) || ' '
           || coalesce((select trim_scale(t.lasthshsj)::text from tejia t where t.spid = f.spid), 'none') from spkfjc f
               where f.spid = 'SPH00000096'
$$;
create temp table traded as
select type, price,
       save(type, jsonb_build_object('dwbh', case type when '120' then :'supplier' else :'customer' end, 'hw', :'hall'),
            jsonb_build_array(
    jsonb_build_object('spid', 'SPH00000096', 'shl',
                       case type when '120' then 10 else 1 end, 'hshj', price, 'hw', :'hall', 'pihao',
                       case price when 7 then 'B' else 'A' end, 'sxrq', '2040-01'))) as number
from (select * from prices_ order by type, price desc) p;
select expect('last ones', last_prices(), '7 2.2');
create temp table corrected as
select save(c.type, jsonb_build_object('dwbh', partner), jsonb_build_array(jsonb_build_object(
    'spid', 'SPH00000096', 'shl', quantity, 'yhshj', before, 'nhshj', now, 'hw', :'hall', 'xgdjbh', number, 'recnum',
    1))) as number
from traded t join (values ('120', 7, '113', :'supplier', 4, 6), ('220', 2.2, '213', :'customer', 1, 2.1))
    c(traded, before, type, partner, quantity, now) on (t.type, t.price) = (c.traded, c.before);
select expect('corrected in part, and for all that was sold', last_prices(), '7 2.1');
select red_reverse(number) from corrected;
select expect('as they were', last_prices(), '7 2.2');
select red_reverse(number) from traded where price in (7, 2.2);
select expect('those before', last_prices(), '70 22');
select red_reverse(number) from traded where price = 22;
select expect('none before', last_prices(), '70 none');
select red_reverse(number) from traded where price = 70;
select expect('as it was entered', last_prices(), (select trim_scale(g.hshjj) || ' none' from spkfk g where g.spid = 'SPH00000096'));
-- Neither does the price stay that most of it had got meanwhile.
create function buy(price numeric) returns text
language sql as $$
    select save('120', '{"dwbh": "DWI00000002", "hw": "HWI00000001"}', jsonb_build_array(jsonb_build_object(
        'spid', 'SPH00000096', 'shl', 10, 'hshj', price, 'hw', 'HWI00000001', 'pihao', 'A', 'sxrq', '2040-01'))) $$;
select buy(24) as dear \gset
select save('117', '{"dwbh": "DWI00000002"}', jsonb_build_array(jsonb_build_object(
    'spid', 'SPH00000096', 'shl', 8, 'yhshj', 24, 'nhshj', 26, 'hw', :'hall', 'xgdjbh', :'dear', 'recnum', 1))) as dearer \gset
select red_reverse(buy(8));
select red_reverse(:'dearer');
select red_reverse(:'dear');
select expect('still as it was entered', last_prices(), (select trim_scale(g.hshjj) || ' none' from spkfk g where g.spid = 'SPH00000096'));
select expect('bought from nobody yet', (select count(*) from last_purchase('SPH00000096')), 0::bigint);
select expect('the number says no date yet', SPBill_Verify_GSP_ShangPin('120', '', spid => 'SPH00000096', pihao => 'A', sxrq => '2041-01'), 'OK');

-- An order over several batches costs what it says.
select save('210', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(jsonb_build_object('spid', 'SPH00000095', 'shl', 10, 'hshj', 3.3333))) as ordered \gset
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', :'hall'), (select jsonb_agg(jsonb_build_object(
    'spid', 'SPH00000095', 'shl', 1, 'hshj', 1, 'hw', :'hall', 'pihao', 'P' || n, 'sxrq',
    to_char(current_date + 30 * n, 'yyyy-mm'))) from generate_series(3, 8) n));
insert into tmp_dj_mast (gzid, fieldname, fieldvalue) values ('PC', 'djbh', 'XSA草稿');
select SPBill_AutoApportion_pihao(:'ordered', 'PC1', '220', 'XSA', 'PC');
select expect('shared to the cent',
              (select concat_ws(' ', count(*) > 5, sum(t.hsje), sum(t.je), sum(t.she)) from tmp_dj_XSA220 t where gzid = 'PC'),
              (select concat_ws(' ', true, hsje, je, she) from jxddmx where djbh = :'ordered'));

-- Of an invoiced batch the till has sold a box since: the others can be delivered, and the answer names the missing one.
select save('120', jsonb_build_object('dwbh', :'supplier', 'hw', :'hall'), jsonb_build_array(jsonb_build_object(
    'spid', 'SPH00000097', 'shl', 24, 'hshj', 1, 'hw', :'hall', 'pihao', 'LEFT', 'sxrq', '2040-01')));
select jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'hshj', 2) as box
from Store_pihao_pici where pihao = 'LEFT' \gset
select save('212', jsonb_build_object('dwbh', :'customer'),
            jsonb_build_array(:'box'::jsonb || '{"shl": 24}')) as invoice \gset
select save('220', jsonb_build_object('dwbh', :'customer'), jsonb_build_array(:'box'::jsonb || '{"shl": 1}'));
select insert_row('tmp_dj_XSA220', :'box'::jsonb || jsonb_build_object('gzid', 'REST', 'dj_sn', 1, 'shl', 24, 'hsje', 48,
                                                                    'xgdjbh', :'invoice'));
select expect('said', follow_goods('REST', '220', 1, false) like '%批号 LEFT 只剩 23%，还有 1%没有提取', true);
select expect('taken', (select string_agg(trim_scale(shl) || ' ' || trim_scale(hsje), ',') from tmp_dj_XSA220
                        where gzid = 'REST'), '23 46');
\o
select * from faults;
