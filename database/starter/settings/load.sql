-- Writes the settings that the database keeps. The others stand in files of the client.
create temp table setting (store text, section text, name text, "default" text, "values" text, meaning text);
\copy setting from 'settings.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into gsetup (shezdm, shezmc, quesz, shurz) select section, name, "default", "default" from setting where store = 'gsetup';
insert into S_ConfigList (RootItemName, ChildItemName, ChildItemType, ChildItemDefaultValue, ChildItemInputValue)
select section, name, '字符型', "default", "default" from setting where store = 'S_ConfigList';
-- What a setting may be, where that is a list.
insert into S_Info_FieldDictList (FieldName, FieldDictValue)
select name, value from setting, string_to_table("values", ', ') with ordinality as v(value, place)
where store in ('gsetup', 'S_ConfigList') and "values" like '%, %' and "values" !~ '[a-z]{2}' order by name, place;
insert into S_ConfigMobilePay (PayName, PayType) values ('付呗', '刷卡支付');
