-- What the definitions name and the database doesn't have.

-- Tables, and the columns of lists and dialogs. Some lists also show columns of a table that they join.
with named(place, tbl, name) as (
    select 'tblist', tbname, unnest(array[idkey, codefld, namefld]) from tblist
    union all select 'S_TableFieldDisplayStyle', TableName, FieldName from S_TableFieldDisplayStyle
    union all select 'S_GridColumnFieldWidthSet_Base', TableName, FieldName from S_GridColumnFieldWidthSet_Base
    union all select 'S_GridColumnFieldWidthSet_Info', TableName, FieldName from S_GridColumnFieldWidthSet_Info
    union all select 'S_GridColumnWidthSet', FangAnCode, FieldName from S_GridColumnWidthSet
    union all select 'gridwidthtable', fangabh, fieldname from gridwidthtable
    union all select 'zilfld', tbname, fdname from zilfld
    union all select 'mxtable', 'tmp_dj_' || d.djbs || d.djlx, fieldname from mxtable join djlxfa d using (djlx)
    where d.rv_hz_sql <> '' and d.djbs not in ('XSJ', 'JHJ')
), joined(tbl, other) as (
    values ('Chain_FenDianVSBanZu', 'Info_banzu'), ('Chain_FenDianVSZhiYuan', 'Chain_Info_FenDian'),
           ('jwh_vs_hw', 'Base_Info_jwh'), ('retjels', 'zhbuzl'), ('spkfjc', 'spkfk')
)
select n.* from named n left join joined j using (tbl)
where (to_regclass(n.tbl) is not null or n.place in ('tblist', 'mxtable'))
  and not exists (select from pg_attribute a where a.attrelid in (to_regclass(n.tbl), to_regclass(j.other))
                  and a.attname = lower(n.name));

-- Searches, and the schemes behind the commands of the toolbars.
with search(place, name) as (
    select 'kbxtable ' || djlx || ' ' || fieldname, unnest(array[onexitfunc, ondblfunc, oncreatefunc]) from kbxtable
    union select 'mxtable ' || djlx || ' ' || fieldname, unnest(array[onexitfunc, ondblfunc]) from mxtable
    union select 'dj_gsetup ' || djlx || ' ' || shezhibs, shurz from dj_gsetup
    where shezhibs in ('SEL_HW_FA', 'ZhengDan_set_hw')
)
select * from search
where name not in ('', 'getdate', 'getsxrq', 'getbaozhiqi', 'getqianming', 'getfieldvalues', 'getsupplier',
                   'ttgetkpdjbh')
  and not exists (select from zl_sel_fa z where z.fangabh = search.name);

select djlx, functionname from menutab
where functionname ~ '^(dj_tiqu|dj_select|getydjth|ftph)_'
  and not exists (select from djselefa f
                  where f.fangabh = regexp_replace(functionname, '^(dj_tiqu|dj_select|getydjth|ftph)_', ''));

-- Windows of the menu that open a document type, a review, a deletion or a query that isn't there.
select gnmch, RunPara from S_FunctionModuleList
where RunPara <> '' and case RunModuleName
    when 'skdjshenhe' then not exists (select from dj_shgl where shenhid = RunPara)
    when 'djshanchu' then not exists (select from dj_shanchu_fa where fangabh = RunPara)
    when 'CaXun_Design_Frm' then not exists (select from queryfa where queryid = RunPara)
    when 'FrmGSP_DocDetailRecord' then not exists (select from GSP_DocList where DocCode = RunPara)
    when 'FrmGSP_Info' then not exists (select from GSP_Info_FangAn where FangAnCode = RunPara)
    else RunPara ~ '^\d+$' and not exists (select from djlxfa where djlx = RunPara) end;

-- Where a save writes to.
select djlx, lx, tbname from djsavetb
where case lx when 'P' then to_regproc(tbname) is null else to_regclass(tbname) is null end;

-- What people type into a document and no table keeps: by its own name, or as what it stands for.
with typed as (
    select djlx, 'M' as lx, lower(fieldname) as name from mxtable where canedit = 'Y'
    union select djlx, 'H', lower(fieldname) from kbxtable where canedit = 'Y' and lx in ('B', 'L', 'C', 'S')
), means(name, kept) as (
    values ('spbh', 'spid'), ('huowname', 'hw'), ('dchwname', 'dchw'), ('drhwname', 'drhw'), ('danwbh', 'dwbh'),
        ('duifbh', 'duifbsh'),
           ('duifbh', 'dwbh'), ('jsfsbh', 'jsfsid'), ('jsfsmch', 'jsfsid')
)
select * from typed t
where exists (select from djsavetb s where (s.djlx, s.lx) = (t.djlx, t.lx))
  and not exists (select from djsavetb s join pg_attribute a on a.attrelid = to_regclass(s.tbname)
                  where (s.djlx, s.lx) = (t.djlx, t.lx)
                    and (a.attname = t.name or (t.name, a.attname) in (select * from means)));

-- Work sheets, drafts and suspended bills: whatever isn't the workstation's own comes along.
select m[1] as source, m[2] as target, a.attname
from pg_proc, regexp_matches(prosrc, $$copy_rows\('(\w+)', '(\w+)'$$, 'g') m
join pg_attribute a on a.attrelid = to_regclass(m[1]) and a.attnum > 0 and not a.attisdropped
where (m[1] ~* '^temp_|^wlgl_add|_caogao$' or m[2] in ('gz_pos_mxls', 'tmp_pos_mxls_hj'))
  and a.attname not in ('clientid', 'rowid', 'guidlock', 'lshh', 'sktid', 'xiaoph', 'yishj', 'sale_xiaoph', 'sale_plh',
                        'kcshl', 'yhje')
  and not exists (select from pg_attribute t where t.attrelid = to_regclass(m[2]) and t.attname = a.attname);

-- Types whose booking says something else than their definition.
select d.djlx, b.djlx from djlxfa d full join S_BillPosting b on (b.djlx, b.djbs) = (d.djlx, d.djbs)
where b.djlx is null or d.djlx is null;

-- Columns without a caption.
select distinct 'captions.tsv lacks ' || lower(name) from (
    select FieldName as name from S_GridColumnFieldWidthSet_Base union select fieldname from mxtable
    union select fieldname from kbxtable where lx in ('B', 'L', 'C', 'S') and fieldwidth > 0) c
where not exists (select from fldlist f where lower(f.fdname) = lower(c.name));

-- What two documents of a chain keep of their lines, the one between them hands on.
with follows(type, source) as (
    select p.djlx, b.djlx from djbh_duiying p join S_BillPosting b on b.djbs = p.kpdjbh
    union select m.djlx, b.djlx from menutab m join S_BillPosting b on m.functionname ~ ('_(TQ|TH|PC|TJ)_' || b.djbs || '$')
), has(type, name) as (select djlx, lower(fieldname) from mxtable)
select a.source, a.type as forgets, b.type, k.attname
from follows a join follows b on b.source = a.type
join pg_attribute k on k.attrelid = 'kept_line'::regclass and k.attnum > 0
where (a.source, k.attname) in (select * from has) and (b.type, k.attname) in (select * from has)
  and (a.type, k.attname) not in (select * from has);

-- Searches that find goods by their code, but not by the barcode that somebody scans instead.
with search(place, statement) as (
    select 'zl_sel_fa ' || fangabh, zdysqls from zl_sel_fa
    union all select 'queryset ' || queryid, s from queryset, unnest(array[zdysqls, zcxsqls]) s
    union all select 'djselefa ' || fangabh, s from djselefa, unnest(array[sql_text, m_sql, d_sql]) s)
select place from search where statement ~* '\mspbh (i?like|=) *[:(]' and statement !~* '\msptm (i?like|=) *[:(]';
