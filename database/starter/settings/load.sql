-- Writes the settings that the database keeps. The others stand in files of the client.
create temp table setting (store text, section text, name text, "default" text, "values" text, meaning text);
\copy setting from 'settings.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
-- The values that one may have which aren't a list: a pattern, and what whoever sets it reads.
create temp table limits (section text, name text, fits text, says text);
\copy limits from 'limits.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into gsetup (shezdm, shezmc, quesz, shurz) select section, name, "default", "default" from setting
where store = 'gsetup';
insert into S_ConfigList (RootItemName, ChildItemName, ChildItemType, ChildItemDefaultValue, ChildItemInputValue)
select section, name, '字符型', "default", "default" from setting where store = 'S_ConfigList';
create temp table listed as
select name, store, section, string_to_array("values", ', ') as choices from setting
where (store in ('gsetup', 'S_ConfigList', 'dj_gsetup') or section = '界面控制') and "values" like '%, %'
  and "values" !~ '[a-z] \w';

insert into S_Info_FieldDictList (FieldName, FieldDictValue)
select name, value from (select distinct name, choices from listed) l,
unnest(choices) with ordinality as v(value, place) order by name, place;
insert into setting_rule (store, section, name, usual, fits, says)
select store, section, name, s."default", coalesce(array_to_string(choices, '|'), l.fits, ''),
       coalesce(array_to_string(choices, '、'), l.says, '')
from setting s
left join listed using (store, section, name)
left join limits l using (section, name)
where store in ('gsetup', 'S_ConfigList', 'dj_gsetup') or section = '界面控制';
insert into S_ConfigMobilePay (PayName, PayType) values ('付呗', '刷卡支付');
