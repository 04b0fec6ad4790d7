-- Turns the files beside this one into rows of the registry tables; README.md says what they mean.
-- Every spelling is the same in all files, so names can be joined as they are.
create temp table t (tbl text, name text, idkey text, codefld text, namefld text, codeflag text, head text, first text,
                     len text, scheme text, look text);
create temp table f (tbl text, page text, ord int, col text, caption text, kind text, required text, readonly text,
                     vals text, width int);
create temp table l (store text, layout text, ord int, col text, width int, editable text, footer text);
create temp table v (fld text, val text, ord int);
create temp table s (store text, name text, sql text);
create temp table c (col text, caption text);
create temp table k (scheme text, code text, name text, parent text, rule text, id text);
\copy t from 'tables.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy f from 'fields.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy l from 'lists.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy v from 'values.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy s from 'statements.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy c from 'captions.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy k from 'classes.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into tblist (tbname, TableChineseName, chnname, idkey, codefld, namefld, codeflag)
select tbl, name, name, idkey, codefld, namefld, codeflag from t;

insert into S_InfoCodeRule (InfoCodeRuleName, CodeHead, FirstCodeNumber, NumberLength, IsNo_TreeView, IsNo_FlCode,
                            IsNo_FlCodeAddFlName, FlfaCode)
select tbl, head, first, len::int, tree, case head when 'FlCode' then '是' else '否' end, tree, scheme
from t, lateral (select case scheme when '' then '否' else '是' end) x(tree) where len <> '';

insert into fldlist (fdname, chnname) select col, caption from c;
-- Lists of documents show the boxes of their heads, and the columns of their lines.
insert into fldlist (fdname, chnname)
select distinct on (lower(fieldname)) lower(fieldname), fieldtitle
from (select djlx, fieldname, fieldtitle from kbxtable where lx in ('B', 'L', 'C', 'S')
      union all select djlx, fieldname, fieldtitle from mxtable) k
where fieldtitle <> '' and not exists (select from fldlist f where lower(f.fdname) = lower(k.fieldname))
order by lower(fieldname), djlx;

-- The record dialogs. Pages are TabSheet0, TabSheet1 ... in the order in which they come.
create temp table page as
select tbl, page, 'TabSheet' || rank() over (partition by tbl order by min(ord)) - 1 code from f group by tbl, page;
insert into S_TableFieldDisplayTabSheet (TableName, TableChineseName, TabSheetCode, TabSheetName)
select tbl, name, code, page from page join t using (tbl);
insert into S_TableFieldDisplayStyle (TableName, TableChineseName, RowID, FieldName, FieldChineseName, DisplayStyle,
                                      TabSheetCode, ColumnRequired, ColumnReadOnly)
select tbl, name, ord, col, f.caption, kind, code, required, readonly from f join page using (tbl, page)
join t using (tbl);

-- The layouts. One of a table with a dialog also holds the dialog's other fields, with width 0 = not shown, in the
-- dialog's order: then storing a layout, which brings the dialog in line with it, changes nothing there.
create temp table lay as
select store, layout, coalesce(f.ord, l.ord) ord, l.col, l.width, editable, footer from l
left join f on (f.tbl, f.col) = (layout, l.col)
union all
select store, layout, f.ord, f.col, 0, '否', ''
from (select distinct store, layout from l where store in ('info', 'base')) x
join f on tbl = layout where not exists (select from l where (l.store, l.layout, l.col) = (x.store, x.layout, f.col));
create temp table titled as
select lay.*, coalesce(name, layout) title, coalesce(o.caption, c.caption) caption
from lay left join t on tbl = layout join c using (col) left join c o on o.col = layout || '.' || lay.col;
insert into S_GridColumnFieldWidthSet_Info (TableName, TableChineseName, RowID, FieldName, FieldChineseName,
                                            ColumnWidth)
select layout, title, ord, col, caption, width from titled where store = 'info';
insert into S_GridColumnFieldWidthSet_Base (TableName, TableChineseName, RowID, FieldName, FieldChineseName,
                                            ColumnWidth, ColumnEdit, IsNo_ColumnSum, ColumnSumFooterKind)
select layout, title, ord, col, caption, width, editable, case footer when '' then '否' else '是' end, footer from titled
where store = 'base' or store = 'info' and layout in (select layout from l where store = 'info' and footer <> '');
insert into S_GridColumnWidthSet (FangAnCode, FangAnName, RowID, FieldName, FieldChineseName, ColumnWidth)
select layout, title, ord, col, caption, width from titled where store = 'scheme';
insert into gridwidthtable (fangabh, disporder, fieldname, chnname, gridwidth)
select layout, ord - 1, col, caption, width from titled where store = 'width';
insert into zilfld (tbname, fdname, disporder, gridwidth)
select layout, col, l.ord - 1, width from l where store = 'zilfld';

insert into S_Info_FieldDictList (FieldName, FieldDictValue) select fld, val from v order by fld, ord;
insert into S_Info_FieldValueCustomSQL (FieldName, zdysqls) select name, sql from s
where store = 'S_Info_FieldValueCustomSQL';
insert into zl_sel_fa (fangabh, fangamch, zdysqls) select s.name, coalesce(t.name, s.name), sql from s
left join t on tbl = s.name where store = 'zl_sel_fa';

-- The classes. Without an ID of its own a node takes one that is the same in every database of a chain.
update k set id = '{' || upper(md5(scheme || ':' || code)::uuid::text) || '}' where id = '';
insert into S_Info_Flfahz (FlfaCode, FlfaName, FlfaRule, zjm) select scheme, name, rule, '' from k where code = '';
insert into S_Info_Flfamx (ID, FlfaCode, FlCode, FlName, PID, NodeAbsoluteIndex, NodeLevel, yishj)
select k.id, k.scheme, k.code, k.name, coalesce(p.id, 'RootNode'),
       row_number() over (partition by k.scheme order by k.code collate "C") - 1,
       (select count(*) from k a
        where a.scheme = k.scheme and a.code not in ('', k.code) and starts_with(k.code, a.code)), '否'
from k left join k p on (p.scheme, p.code) = (k.scheme, k.parent) and k.parent <> '' where k.code <> '';
