-- What every shop begins with: branch, administrator, places. Keys follow from the codes, so that a line here changes
-- one row there.
insert into Chain_Info_FenDian (fdID, fdbs, fdmch, zjm, fdbh, IsNo_BenDian, IsNo_ZongDian, CompanyName, CompanyAddress,
                                PhoneNumber, GuidLock)
values ('FDIWWW00001000', 'WWW', '总店', 'zd', 'FD000', '是', '是', '澜川安和药房有限公司', '澜川市湖滨路18号', '12000000000',
        'FDIWWW00001000')
on conflict do nothing;

create temp table new_department (bmbh text, bm text, zjm text, zydengji text);
\copy new_department from 'departments.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into bmdoc (bmid, bmbh, bm, zjm, zydengji)
select 'BMI00000' || right(bmbh, 3), bmbh, bm, zjm, zydengji from new_department;

create temp table new_location (hw text, hwbh text, huowname text, zjm text, hwlx text, zydengji text);
\copy new_location from 'locations.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into huoweizl (hw, hwbh, huowname, zjm, hwlx, zydengji, fdbs, is_gsp)
select hw, hwbh, huowname, zjm, hwlx, zydengji, 'WWW', case when hw >= 'HWI00001000' then '是' else '否' end
from new_location;

-- More ways to pay, which a shop may have otherwise.
insert into zhbuzl (jsfsid, jsfsbh, jsfsmch, zjm, iskzf, isno_yfk, IsNo_MobilePay, PrintCopies, RowID, isnode) values
    ('DJS00000002', '102', '银行转账', 'yhzz', '是', '是', '否', 1, 3, '是'),
    ('DJS00000003', '104', '移动支付', 'ydzf', '是', '否', '是', 1, 2, '是');
update zhbuzl set fdbs = 'WWW', GuidLock = jsfsid;

insert into Info_banzu (bzid, bzcode, bzname, zjm, fdbs, GuidLock) values
    ('BZI00000001', 'BZ001', '早班', 'zb', 'WWW', 'BZI00000001'),
    ('BZI00000002', 'BZ002', '晚班', 'wb', 'WWW', 'BZI00000002');
insert into Chain_FenDianVSBanZu (fdbs, bzid) select 'WWW', bzid from Info_banzu;

-- Nobody has a password yet: the administrator sets the first one.
insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, zjm, LoginName, isno_czy, isno_xshy, isno_shky, suoshubumen,
                            InfoLevel, fdbs, GuidLock)
values ('admin', 'ZYWWW0000', '系统管理员', 'xtgly', 'admin', '是', '是', '是', '总经办', '总部', 'WWW', 'admin')
on conflict do nothing;
insert into Chain_FenDianVSZhiYuan (fdbs, ZhyID) select 'WWW', ZhyID from S_Info_ZhiYuan;

-- The partner of everything that comes from nobody: opening stock, surpluses, batches added by hand.
insert into mchk (dwbh, danwbh, dwmch, zjm, OperationMode, fdbs, GuidLock, is_gsp, FlfaID)
select 'DWI00010000', '040001', '本店库存', 'bdkc', '零售', 'WWW', 'DWI00010000', '是',
       coalesce((select ID from S_Info_Flfamx where (FlfaCode, FlCode) = ('mchk', '04')), '');
do $$ begin perform setval(number_series('DWI'), 10000); end $$;

drop table new_department, new_location;
