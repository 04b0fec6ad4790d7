-- Which goods are due for maintenance, and how a sheet becomes a record.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set hall 营业大厅
select spid as key from spkfk join Store_pihao_pici p using (spid) join huoweizl using (hw)
where huowname = :'hall' and yp_yhfs = '重点养护' and shl > 0 order by spid limit 1 \gset
update Store_pihao_pici set sxrq = '2099-01';
create function prepared(kind text, day text, place text, pc text = 'PC1') returns bigint
language plpgsql as $$
begin
    execute format('select GSP_%s_mxls(%L, %L, %L, %L, %L, %L)', kind, pc, 'code', 'name', day, place, '养护员');
    return case kind when 'zhongdianyanghu' then (select count(*) from temp_GSP_zhdyh_mxls where clientid = pc)
                     else (select count(*) from temp_GSP_kcyh_mxls where clientid = pc) end;
end $$;

select prepared('zhongdianyanghu', '2030-01-31', :'hall') as due \gset
select expect('key goods only', (select bool_and(yp_yhfs = '重点养护') from temp_GSP_zhdyh_mxls join spkfk using (spid)),
              true);
select refused($$select prepared('zhongdianyanghu', '2030-01-31', '没有的库')$$, '2', '没有货位');
select refused($$select prepared('kucunyanghu', 'gestern', '')$$, '1', '不正确');
select expect('a refusal keeps the sheet', (select count(*) from temp_GSP_zhdyh_mxls), :due::bigint);

-- Two workstations don't see each other. A repeat of the posting gives the same number.
select expect('another workstation', prepared('zhongdianyanghu', '2030-01-31', :'hall', 'PC2'), :due::bigint);
update temp_GSP_zhdyh_mxls set ZhiLiangZhuangKuang = '包装破损' where clientid = 'PC1' and spid = :'key';
select djbh_new as record from GSP_zhongdianyanghu_mxls_Tally('PC1', 'code', 'name', '2030-01-31', :'hall', '养护员') \gset
select expect('posted once',
              (select djbh_new from GSP_zhongdianyanghu_mxls_Tally('PC1', 'code', 'name', '2030-01-31', :'hall', '养护员')), :'record'::text);
select expect('the findings',
              (select min(ZhiLiangZhuangKuang) from GSP_zhdyh_mxls where djbh = :'record' and spid = :'key'), '包装破损');
select refused($$select GSP_zhongdianyanghu_mxls_Tally('PC3', '', '', '2030-01-31')$$, '1', '没有明细');

-- Due again after a month. What expires soon is due with the key goods, also where it is looked after every three months.
select refused(format('select prepared(%L, %L, %L)', 'zhongdianyanghu', '2030-02-27', :'hall'), '2', '没有到期');
select expect('after a month', prepared('zhongdianyanghu', '2030-02-28', :'hall'), :due::bigint);
update Store_pihao_pici set sxrq = '2030-06' where GuidPiCi = (
    select min(GuidPiCi) from Store_pihao_pici join spkfk using (spid) join huoweizl using (hw)
    where huowname = :'hall' and yp_yhfs = '常规养护' and shl > 0);
select expect('near its expiry', prepared('zhongdianyanghu', '2030-02-28', :'hall'), :due + 1::bigint);

-- A batch that lies in two places is looked after in both; a drug for which nobody has said how, every three months.
select spid as goods, min(huowname) as here, max(huowname) as there from spkfk join Store_pihao_pici p using (spid)
join huoweizl using (hw)
where yp_yhfs = '常规养护' and pizhwh like '国药准字%' and shl > 0 group by spid having count(distinct hw) > 1
order by spid limit 1 \gset
update Store_pihao_pici set pihao = 'X1' where spid = :'goods';
update spkfk set yp_yhfs = '', gsp_yshshx = '', pizhwh = '' where spid = :'goods'; -- as it is keyed in a hurry
create function is_due(place text) returns boolean
language plpgsql as $$
begin
    perform prepared('kucunyanghu', '2030-01-31', place);
    return exists (select from temp_GSP_kcyh_mxls where pihao = 'X1');
end $$;
select expect('due here', is_due(:'here'), true);
select GSP_kucunyanghu_mxls_Tally('PC1', '', '', '2030-01-31', :'here', '养护员');
select expect('due there', is_due(:'there'), true), expect('due somewhere', is_due(''), true);

select GSP_chenlieyanghu_mxls('GYC1', '', '', '2030-01-31', '化学药'),
       GSP_chenlieyanghu_mxls('GYC1', '', '', '2030-01-31', '抗微生物');
select expect('a class, once', (select count(*) > 0 and count(*) = count(distinct (spid, pihao)) from GSP_chlyh_mxls),
              true);
select refused($$select GSP_chenlieyanghu_mxls('GYC2', '', '', '2030-01-31', '没有的类')$$, '2', '没有的类');

-- A list of what is on display says nothing until somebody has looked.
select prepared('zhongdianyanghu', '2030-03-15', :'hall') as due \gset
select GSP_chenlieyanghu_mxls('GYC3', '', '', '2030-03-15');
select expect('not looked at', prepared('zhongdianyanghu', '2030-03-15', :'hall'), :due::bigint);
update GSP_chlyh_mxls set ZhiLiangZhuangKuang = '质量正常' where djbh = 'GYC3';
select refused(format('select prepared(%L, %L, %L)', 'zhongdianyanghu', '2030-03-15', :'hall'), '2', '没有到期');

-- The ledger of rejected drugs begins with what lies in their zone; others are added from anywhere.
select GSP_Info_mxls('GYB', 'GYB1', '', '', '2030-01-31', '质管员');
select expect('nothing rejected yet', (select count(*) from GSP_bhgyp_mxls), 0::bigint);
select expect('found broken, and only people know how many',
              (select sum(shl) from GSP_Info_SelectMX('GYB', 'GYB1', '', '', '', '', '', (select zjm from spkfk where spid = :'key'), '')), 0::numeric);
select refused($$select GSP_Info_mxls('XXX', 'XXX1', '', '', '2030-01-31', '')$$, '2', 'XXX');

-- Two of ten boxes are unfit. The paper that writes them off means those that were carried to the zone for it.
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPH00000094", "shl": 10, "hshj": 5, "hw": "HWI00000001", "pihao": "U"}]');
select jsonb_build_object('spid', spid, 'guidpici', GuidPiCi, 'pihao', pihao, 'shl', 2) as unfit from Store_pihao_pici where pihao = 'U' \gset
select save('620', :'unfit', '[]') as confirmed \gset
select save('314', jsonb_build_object('dchw', 'HWI00000001', 'drhw', place_of('不合格品区')), jsonb_build_array(:'unfit'::jsonb));
select save('621', :'unfit'::jsonb || jsonb_build_object('pulled', :'confirmed'), '[]') as approved \gset
select replace(d_sql, ':djbh', quote_literal(:'approved')) as lines from djselefa where fangabh = 'TQ_GBC' \gset
select expect('written off', (select concat_ws(' ', hw, baosshl) from (:lines) l), place_of('不合格品区') || ' 2');

-- A paper that goes on with a part leaves the rest to another one, until that part is taken back.
create function open_unfit(number text) returns text
language sql as $$ select trim_scale(sum(quantity)) || '' from open_lines(number) $$;
select save('316', jsonb_build_object('dchw', hw, 'hw', hw), jsonb_build_array(jsonb_build_object(
    'spid', spid, 'hw', hw, 'guidpici', guidpici, 'pihao', pihao, 'baosshl', 1, 'xgdjbh', :'approved', 'xgrowguid', :'approved')))
    as gone from (:lines) l \gset
select expect('one of two', open_unfit(:'approved'), '1');
select refused(format('select save(%L, %L, %L)', '621', :'unfit'::jsonb || jsonb_build_object('pulled', :'confirmed'), '[]'), '3', '只有 0');
select save('620', :'unfit'::jsonb || '{"shl": 6}', '[]') as confirmed \gset
select save('621', :'unfit'::jsonb || jsonb_build_object('pulled', :'confirmed'), '[]') as approved \gset
select expect('two of six', open_unfit(:'confirmed'), '4');
select save('621', :'unfit'::jsonb || jsonb_build_object('pulled', :'confirmed', 'shl', 4), '[]');
select expect('all', open_unfit(:'confirmed'), null);
select delete_document(:'approved');
select expect('two again', open_unfit(:'confirmed'), '2');
\o
select * from faults;
