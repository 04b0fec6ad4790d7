-- What each department has sold, and what was paid for goods.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/till.sql
\ir posting/expect.sql
\o /dev/null
update mchk set xsxde = 0;
select dwbh as partner from mchk where dwbh <> 'DWI00010000' order by dwbh limit 1 \gset
create function sold(department text) returns numeric
language plpgsql as $$
begin
    perform SPQuery_spxsphb(to_char(current_date, 'yyyy-mm-dd'), to_char(current_date, 'yyyy-mm-dd'), department);
    return (select coalesce(sum(xshe), 0) from xs_spxsphb);
end $$;

-- A bill counts for the department of its till, whoever sold; so does what comes back.
select save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
            '[{"spid": "SPH00000001", "shl": 100, "hshj": 11.3, "hw": "HWI00000001"}]') as purchase \gset
select save('220', jsonb_build_object('dwbh', :'partner', 'bm', '销售部'),
            '[{"spid": "SPH00000001", "shl": 10, "hshj": 22.6, "hw": "HWI00000001"}]');
create function sell(department text, pieces numeric) returns text
language plpgsql as $$
declare
    bill constant text := open_bill();
begin
    update tmp_pos_mast set bm = department where lshh = bill;
    perform scan(bill, '01010001', pieces);
    update tmp_pos_mxls set xshy = '方晓雯' where lshh = bill;
    perform pay(bill);
    return bill;
end $$;
select sell('零售部', 3), sell('质管部', 1);
select expect(bm, sold(bm), je)
from (values ('销售部', 200), ('零售部', 33.98), ('质管部', 11.33), ('采购部', 0), ('', 245.31)) v(bm, je);

-- The ledger of older programs didn't say the department of a till.
update splsk set bm = '' where djbh like 'XSL%';
select expect('of an older shop', sold('零售部'), 33.98);

-- A corrected price is no purchase, but what the purchase has cost; one that was taken back is no price.
select save('117', jsonb_build_object('dwbh', :'partner'),
            jsonb_build_array(jsonb_build_object('spid', spid, 'shl', 100, 'yhshj', 11.3,
    'nhshj', 11.865, 'hshj', 0.565, 'dj', 0.5, 'je', 50, 'she', 6.5, 'hsje', 56.5, 'hw', hw, 'guidpici', guidpici,
    'xgdjbh', djbh, 'recnum', 1)))
from ywmxk where djbh = :'purchase';
-- What the goods sold before have cost more is borne by those who sold them.
create function costs(department text) returns numeric
language plpgsql as $$
begin
    perform SPQuery_spxsphb(to_char(current_date, 'yyyy-mm-dd'), to_char(current_date, 'yyyy-mm-dd'), department,
                            ParamValue => '01010001');
    return (select coalesce(sum(chkje), 0) from xs_spxsphb);
end $$;
select expect('dearer', (select sum(chkje) > 0 from splsk where spid = 'SPH00000001' and chkshl = 0), true);
select expect('together', costs('销售部') + costs('零售部') + costs('质管部'), costs(''));
select expect('purchases',
              (select string_agg(djbh, ' ') from SPQuery_spdpfx_gjxx(to_char(current_date, 'yyyy-mm-dd'), 'SPH00000001')), :'purchase'::text);
select red_reverse(save('120', jsonb_build_object('dwbh', :'partner', 'hw', 'HWI00000001'),
                        '[{"spid": "SPH00000001", "shl": 1, "hshj": 1130, "hw": "HWI00000001"}]'));
select expect('prices',
              (select round(zdjj, 2) || ' ' || round(zgjj, 2) from SPQuery_spdpfx(to_char(current_date, 'yyyy-mm-dd'), 'SPH00000001')), '11.87 11.87');
create function bought_for(goods text) returns text
language plpgsql as $$
declare
    prices text;
begin
    execute format('select round(zdjj, 2) || '' '' || round(zgjj, 2) from (%s) q where spid = %L',
        (select regexp_replace(replace(regexp_replace(q.zdysqls, ':(start_rq|end_rq)', quote_literal(current_date), 'g'),
                                       ':zydengji', ''''''), ':[a-z]\w*', '''%%''', 'g')
         from queryset q where (q.queryid, q.datasetid) = ('CG_MX', 'rows_CG_MX_2')), goods) into prices;
    return prices;
end $$;
select expect('prices of a month', bought_for('SPH00000001'), '11.87 11.87');

-- A box of a query takes a name, a code or a mnemonic, else a part of names.
select expect(typed, array_to_string(names_meant('%' || typed || '%', list), ' '), meant)
from (values ('货位', '常温库', '常温库'), ('货位', 'hw002', '常温库'), ('货位', 'CWK', '常温库'), ('货位', '温', '%温%'),
             ('职员', 'zrn', '周瑞宁'), ('职员', '周', '%周%')) v(list, typed, meant);

-- What a doctor of the clinic has prescribed stands under her name, and what comes back is taken off again.
insert into Base_Info_YiShi (YshID, YshCode, YshName) values ('D1', 'D1', '温医师');
insert into Clinic_PatientcaseHistory_Master (chfdjbh, CardCode, ShenHeRen, LinChuangZhenDuan, fdbs)
select 'CHF9', '6WWW00001', '温医师', '咽炎', fdbs from Chain_Info_FenDian where IsNo_BenDian = '是';
select open_bill() as prescribed \gset
select scan(:'prescribed', '01010001', 3);
update tmp_pos_mast set chfdjbh = 'CHF9' where lshh = :'prescribed';
select pay(:'prescribed');
select pay(give_back(xiaoph, 1, 2)) from retmast where lshh = :'prescribed';
create function on_prescription() returns text
language plpgsql as $$
declare
    record text;
begin
    execute format(
        'select string_agg(concat_ws('' '', yshname, yljgname <> '''', zhyysh, lchzhd, trim_scale(shl)), '', '' order by lshh) from (%s) q',
        (select regexp_replace(regexp_replace(q.zdysqls, ':(start_rq|end_rq)', quote_literal(current_date), 'g'), ':[a-z]\w*', '''%%''', 'g')
         from queryset q where q.datasetchn = '处方销售')) into record;
    return record;
end $$;
select expect('on prescription', on_prescription(), '温医师 t 咽炎 3, 温医师 t 咽炎 -2');

select after('a month in queries');
\o
select * from faults;
