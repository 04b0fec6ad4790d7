-- Suppliers and customers. Where a certificate ends, the file says in how many days.
create temp table new_partner (
    danwbh text, dwmch text, zjm text, EnterpriseType text, OperationMode text, quyufl text, kehudengji text,
    businessscope text, lxr text, lxrdh text, dzhdh text, shh text, frdb text, zlfzr text, ywy text, yyzzyxq integer,
    xkzh text, xkzyxq integer, qxxkzh text, qxxkzyxq integer, zbxyyxq integer, wtsyxq integer, xsxde numeric);
\copy new_partner from 'partners.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into mchk (
    dwbh, danwbh, dwmch, zjm, EnterpriseType, OperationMode, quyufl, kehudengji, businessscope, lxr, lxrdh, dzhdh, shh,
    frdb, zlfzr, ywy, xkzh, qxxkzh, xsxde, yyzzyxq, xkzyxq, qxxkzyxq, zbxyyxq, wtsyxq, WarehouseAddress, shhy, shhrdh,
    is_gsp, fdbs, GuidLock, FlfaID)
select key, danwbh, dwmch, zjm, EnterpriseType, OperationMode, quyufl, kehudengji, businessscope, lxr, lxrdh, dzhdh,
       shh, frdb, zlfzr, ywy, xkzh, qxxkzh, coalesce(xsxde, 0),
       coalesce(to_char(current_date + yyzzyxq, 'yyyy-mm-dd'), ''),
       coalesce(to_char(current_date + xkzyxq, 'yyyy-mm-dd'), ''),
       coalesce(to_char(current_date + qxxkzyxq, 'yyyy-mm-dd'), ''),
       coalesce(to_char(current_date + zbxyyxq, 'yyyy-mm-dd'), ''),
       coalesce(to_char(current_date + wtsyxq, 'yyyy-mm-dd'), ''),
       dzhdh, lxr, lxrdh, '是', 'WWW', key, coalesce(c.ID, '')
from (select 'DWI' || lpad(row_number() over (order by danwbh)::text, 8, '0') as key, * from new_partner) n
left join S_Info_Flfamx c on (c.FlfaCode, c.FlCode) = ('mchk', left(danwbh, 4));

drop table new_partner;
