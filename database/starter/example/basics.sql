-- The people and places of the example.
create temp table new_location (hw text, hwbh text, huowname text, zjm text, hwlx text, zydengji text);
\copy new_location from 'locations.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into huoweizl (hw, hwbh, huowname, zjm, hwlx, zydengji, fdbs)
select hw, hwbh, huowname, zjm, hwlx, zydengji, 'WWW' from new_location;

create temp table new_shelf (jwhCode text, jwhName text, zjm text);
\copy new_shelf from 'shelves.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into Base_Info_jwh (jwhID, jwhCode, jwhName, zjm, fdbs, GuidLock)
select 'JWI00000' || right(jwhCode, 3), jwhCode, jwhName, zjm, 'WWW', 'JWI00000' || right(jwhCode, 3) from new_shelf;

create temp table new_staff (
    ZhyCode text, ZhyName text, zjm text, LoginName text, SexID text, suoshubumen text, Post text, jsName text,
    custom_bzname text, InfoLevel text, isno_xshy text, isno_shky text, isno_ywy text, isno_bgy text, isno_fhy text,
    PermissionType text, Education text, JobTitle text, HireDate text, PhoneNumber text, LicenseNo text,
    LicenseValidDate integer);
\copy new_staff from 'staff.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into S_Info_ZhiYuan (
    ZhyID, ZhyCode, ZhyName, zjm, LoginName, SexID, suoshubumen, Post, custom_bzname, InfoLevel, isno_xshy, isno_shky,
    isno_ywy, isno_bgy, isno_fhy, PermissionType, Education, JobTitle, HireDate, PhoneNumber, LicenseNo,
    LicenseValidDate, isno_czy, fdbs, GuidLock)
select 'ZYI0000' || right(ZhyCode, 4), ZhyCode, ZhyName, zjm, LoginName, SexID, suoshubumen, Post, custom_bzname,
       InfoLevel, isno_xshy, isno_shky, isno_ywy, isno_bgy, isno_fhy, PermissionType, Education, JobTitle, HireDate,
       PhoneNumber, LicenseNo, coalesce(to_char(current_date + LicenseValidDate, 'yyyy-mm-dd'), ''), '是', 'WWW',
       'ZYI0000' || right(ZhyCode, 4)
from new_staff;
insert into S_JueSe_UserList (jsID, ZhyID)
select r.jsID, 'ZYI0000' || right(s.ZhyCode, 4) from new_staff s join S_Info_JueSe r using (jsName)
on conflict do nothing;
insert into Chain_FenDianVSZhiYuan (fdbs, ZhyID) select 'WWW', ZhyID from S_Info_ZhiYuan where ZhyID <> 'admin';
insert into Base_Info_wjy (wjyID, wjyCode, wjy, zjm, from_mll, to_mll, fdbs, GuidLock) values
    ('WJI00000001', 'WJ001', '陆子安', 'lza', -1000, 20, 'WWW', 'WJI00000001'),
    ('WJI00000002', 'WJ002', '苗素芳', 'msf', 20, 40, 'WWW', 'WJI00000002'),
    ('WJI00000003', 'WJ003', '周瑞宁', 'zrn', 40, 1000, 'WWW', 'WJI00000003');

create temp table new_doctor (YshCode text, YshName text, zjm text, kebie text, yljgname text, PhoneNumber text,
                              koul numeric);
\copy new_doctor from 'doctors.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into Base_Info_YiShi (YshID, YshCode, YshName, zjm, kebie, yljgname, PhoneNumber, koul, fdbs, GuidLock)
select 'YSI00000' || right(YshCode, 3), YshCode, YshName, zjm, kebie, yljgname, PhoneNumber, koul, 'WWW',
       'YSI00000' || right(YshCode, 3)
from new_doctor;

drop table new_location, new_shelf, new_staff, new_doctor;
