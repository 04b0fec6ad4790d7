-- What master data say of each other.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
-- Who is known by a name keeps it when it changes.
select ZhyID as cashier, custom_bzname as team from S_Info_ZhiYuan where custom_bzname <> ''
order by ZhyID limit 1 \gset
update Info_banzu set bzname = '晨班' where bzname = :'team';
select expect('her team', (select custom_bzname from S_Info_ZhiYuan where ZhyID = :'cashier'), '晨班');

-- In the log nobody passes for another user, by a blank neither.
select refused(format('update S_Info_ZhiYuan set ZhyName = %L where ZhyID = %L', '系统 管理员', :'cashier'), '1',
               '已有另一位用户');
update S_Info_ZhiYuan set LoginName = '', ZhyName = '系统管理员' where ZhyID = :'cashier';
select refused(format('update S_Info_ZhiYuan set LoginName = %L where ZhyID = %L', 'spy', :'cashier'), '1',
               '已有另一位用户');

-- Names come by pinyin.
select expect('an, bu, gan', (select string_agg(left(spmch, 1), '' order by spmch) from spkfk
                              where spmch in ('布洛芬缓释胶囊', '感冒灵颗粒', '阿莫西林胶囊')), '阿布感');

-- Goods are found by whatever people call them.
select expect('found by ' || typed, is_found(g, typed)::text, 'true')
from spkfk g cross join lateral (values (left(spbh, 6)), (sptm), (upper(zjm)), (substr(spmch, 2, 3))) as t (typed)
where spmch = '布洛芬缓释胶囊';

-- An article lies on the shelf that its record names, and on others.
select spid as goods, jwh as shelf from spkfk where jwh <> '' order by spid limit 1 \gset
create function shelves(goods text) returns text language sql stable as $$
    select g.jwh || ':' || coalesce(string_agg(j.jwhName, ',' order by j.jwhName), '')
    from spkfk g left join jwh_vs_spid v using (spid) left join Base_Info_jwh j using (jwhID) where g.spid = goods
    group by g.jwh
$$;
insert into Base_Info_jwh (jwhID, jwhCode, jwhName) values ('JWT1', 'ZZ1', 'Z1'), ('JWT2', 'ZZ2', 'Z2');
update spkfk set jwh = 'Z1' where spid = :'goods';
select expect('the record', shelves(:'goods'), 'Z1:Z1');
insert into jwh_vs_spid (jwhID, spid) values ('JWT2', :'goods');
update Base_Info_jwh set jwhName = 'Z0' where jwhID = 'JWT1';
select expect('a second one, another name', shelves(:'goods'), 'Z0:Z0,Z2');
select refused($$update Base_Info_jwh set jwhName = 'Z2' where jwhID = 'JWT1'$$, '3', '已经有“Z2”了');
select refused($$insert into Base_Info_jwh (jwhID, jwhCode, jwhName) values ('JWT3', 'ZZ3', 'Z0')$$, '3', '已经有“Z0”了');
select refused($$insert into zhbuzl (jsfsid, jsfsbh, jsfsmch) values ('OWN', '120', '现金')$$, '3', '已经有“现金”了');
insert into huoweizl (hw, hwbh, huowname, fdbs) select 'HWT2', 'T2', huowname, 'ZZZ' from huoweizl
where hw = 'HWI00000001'; -- of another branch
alter table Base_Info_jwh disable trigger refuse_second_name; -- older shops have two with one name
insert into Base_Info_jwh (jwhID, jwhCode, jwhName) values ('JWT3', 'ZZ3', 'Z0');
alter table Base_Info_jwh enable trigger refuse_second_name;
update Base_Info_jwh set jwhName = jwhName, zjm = 'z' where jwhID = 'JWT3';
update Base_Info_jwh set jwhName = 'Z3' where jwhID = 'JWT3';
select expect('a slip with the name of another one', shelves(:'goods'), 'Z0:Z0,Z2');
insert into jwh_vs_hw (jwhID, hw) values ('JWT1', 'HWI00000001');
insert into hwsp (hw, spid, jwh) values ('HWI00000001', :'goods', ''), ('HWI00000003', :'goods', 'X9')
on conflict (hw, spid) do update set jwh = excluded.jwh;
select expect('in each location',
              (select string_agg(s.jwh, ' ' order by h.hw) from huoweizl h cross join shelves_in(h.hw) s
               where h.hw in ('HWI00000001', 'HWI00000003') and s.spid = :'goods'), 'Z0、Z2 X9、Z2');
update Base_Info_wjy set wjy = (select min(wjy) from Base_Info_wjy); -- one officer for all bands
delete from jwh_vs_spid where (jwhID, spid) = ('JWT1', :'goods');
select expect('the map', shelves(:'goods'), 'Z2:Z2');

-- A location can go as soon as it is empty.
insert into huoweizl (hw, hwbh, huowname, fdbs) values ('HWT1', 'T1', '旧库', 'WWW');
select dwbh as partner from mchk where dwbh <> 'DWI00010000' and businessscope <> '' order by dwbh limit 1 \gset
select save('120', jsonb_build_object('dwbh', :'partner'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 5, 'hw', 'HWT1', 'pihao', 'P',
                                                 'sxrq', '2090-01')));
select refused($$update huoweizl set beactive = '清' where hw = 'HWT1'$$, '6', '库存大于零');
update mchk set xsxde = 0;
select save('220', jsonb_build_object('dwbh', :'partner'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 3, 'hshj', 50, 'hw', 'HWT1', 'pihao', 'P')));
update huoweizl set beactive = '清' where hw = 'HWT1';
select after('an empty location');

-- What every sale needs stays: its cash is in settlement.sql.
update S_Info_ZhiYuan set custom_bzname = '';
select refused(change, '1', '至少要保留')
from (values ('update Info_banzu set beactive = ''清'''), ('update S_Info_ZhiYuan set isno_xshy = ''否'''),
             ('update huoweizl set hwlx = ''退货区'' where hwlx not in (''拆零区'', ''不合格品区'')')) w(change);
select refused($$update mchk set beactive = '清' where dwbh = 'DWI00010000'$$, '6', '系统自己用的');
update Info_banzu set beactive = '清' where bzid <> (select min(bzid) from Info_banzu);
update S_Info_ZhiYuan set isno_xshy = '否' where ZhyID <> 'admin';

-- A code that its document has already is told at once, and holds up no other.
select gsp_dzjgtm_input('JH', '采购入库', '81000000000000000001', 'D1', '', '', '', '', '否', 'PC1');
select gsp_dzjgtm_save('JH', 'PC1');
select refused($$select gsp_dzjgtm_input('JH', '采购入库', '81000000000000000001', 'D1', '', '', '', '', '否', 'PC2')$$, '3',
               '保存过');

-- Nothing is stored that can't be.
select refused($$insert into GSP_kfwsd (WenDu) values (245)$$, '1', '温度 245');
select refused($$select save('111', '{"dhwd": "245℃"}', '[{"spid": "SPH00000001", "shl": 1}]')$$, '1', '温度 245');
select refused($$update mchk set xsxde = -1$$, '1', '不能小于零');

-- A partner stays as long as an order is open with him.
select dwbh as ordered from mchk where dwbh <> 'DWI00010000' and (yshye, yfye, xsyfkye, cgyfkye) = (0, 0, 0, 0) limit 1 \gset
select save('110', jsonb_build_object('dwbh', :'ordered'), '[{"spid": "SPH00000001", "shl": 1, "hshj": 10}]');
select refused(format('update mchk set beactive = ''清'' where dwbh = %L', :'ordered'), '6', '没有执行完');

-- Packs come from no units.
select refused(format('insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) values (%L, %L, 10)', pack, unit), '6', words)
from (select zhhsp_spid as whole, chlsp_spid as loose from chlspdymx limit 1) p,
     (select spid as other from spkfk where spid not in (select unnest(array[zhhsp_spid, chlsp_spid]) from chlspdymx) limit 1) o,
     lateral (values (loose, whole, '不能再拆零'), (loose, other, '不能再拆零'), (other, whole, '不能再作零散商品')) c(pack, unit, words);
\o
select * from faults;
