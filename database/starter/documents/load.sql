-- Makes the definitions of all document types from the files beside this one; README.md says how they are read.
create temp table type (code text, prefix text, families text, title text, head text, lines text, mxactive text,
                        append text, pulls text, orders text, switches text);
create temp table head (line serial, owner text, "order" text, field text, caption text, control text, width text,
                        edit text, required text, "default" text, leave text, double text, source text);
create temp table line (line serial, owner text, "order" text, field text, title text, width text, format text,
                        edit text, colour text, leave text, double text, "check" text);
create temp table command (line serial, owner text, "order" text, parent text, caption text, command text);
create temp table route (owner text, "order" text, kind text, name text);
create temp table switch (name text, title text, value text, meaning text);
create temp table statement (line serial, "table" text, "column" text, code text, title text, size text, hidden text,
                             text text);
\copy type from 'types.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy head (owner, "order", field, caption, control, width, edit, required, "default", leave, double, source) from 'heads.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy line (owner, "order", field, title, width, format, edit, colour, leave, double, "check") from 'lines.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy command (owner, "order", parent, caption, command) from 'toolbar.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy route from 'routes.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy switch from 'switches.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy statement ("table", "column", code, title, size, hidden, text) from 'schemes.sql.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

-- A type is the last of its own families.
create temp table family as
select t.code as type, f.name, f.step
from type t, string_to_table(t.families || ' ' || t.code, ' ') with ordinality f(name, step);

-- One row a type and field: the last row with a width makes it, then the rows without one change it.
create temp table said as
select 'head' as kind, f.type, lower(h.field) as field, f.step, h.line, h.width <> '' as makes, to_jsonb(h) as words
from family f join head h on h.owner = f.name
union all
select 'line', f.type, lower(l.field), f.step, l.line, l.width <> '', to_jsonb(l)
from family f join line l on l.owner = f.name;

create temp table field as
select m.kind, m.type, m.field, m.words || coalesce(c.def, '{}') as def
from (select distinct on (kind, type, field) * from said where makes order by kind, type, field, step desc, line desc) m
left join (select s.kind, s.type, s.field, jsonb_object_agg(w.key, w.value order by s.step, s.line) as def
           from said s, jsonb_each_text(s.words) w where not s.makes and w.value <> '' and w.key <> 'line'
           group by s.kind, s.type, s.field) c using (kind, type, field);
delete from field where def ->> 'order' = '-';

-- A dash empties a word. Only a double click tells it from an empty one: that does the same as leaving the field.
create function pg_temp.word(def jsonb, name text) returns text language sql as
$$ select case def ->> name when '-' then '' else def ->> name end $$;
create function pg_temp.double(def jsonb) returns text language sql as
$$ select pg_temp.word(def, case def ->> 'double' when '' then 'leave' else 'double' end) $$;

create temp table box as
select type, def ->> 'field' as name, cast(def ->> 'order' as integer) as place, def ->> 'caption' as caption,
       def ->> 'control' as control, cast(def ->> 'width' as integer) as width,
       case pg_temp.word(def, 'edit') when 'Y' then 'Y' else 'N' end as edit,
       case pg_temp.word(def, 'required') when 'Y' then 'Y' else 'N' end as required,
       pg_temp.word(def, 'default') as start, pg_temp.word(def, 'leave') as leave, pg_temp.double(def) as double,
       def ->> 'source' as source
from field where kind = 'head';

create temp table col as
select type, def ->> 'field' as name, def ->> 'title' as title, def ->> 'width' as width,
       pg_temp.word(def, 'format') as format,
       def ->> 'edit' = 'enter' as enter, def ->> 'edit' in ('enter', 'yes') as typed, def ->> 'check' = 'Y' as judged,
       pg_temp.word(def, 'leave') as leave, pg_temp.double(def) as double,
       row_number() over (partition by type
                          order by cast(def ->> 'order' as integer), cast(def ->> 'line' as integer)) as place
from field where kind = 'line';

create function pg_temp.yes(holds boolean) returns text language sql as $$
    select case when holds then 'Y' else 'N' end $$;

-- What the column of a table holds, in the words of the definitions.
create function pg_temp.kind_of(tables text[], name text) returns text language sql as $$
    select case format_type(coalesce(nullif(y.typbasetype, 0), y.oid), null) when 'numeric' then '实数'
           when 'integer' then '整数' else '字符' end
    from unnest(tables) with ordinality t(name, step)
    join pg_attribute a on a.attrelid = to_regclass(nullif(t.name, '')) and a.attname = lower(kind_of.name)
    join pg_type y on y.oid = a.atttypid
    order by t.step limit 1
$$;

insert into mxtable (djlx, fieldname, displayorder, fieldtitle, dispformat, gridwidth, isactive, canedit, canmodify,
                     fldtype, nextfldname, onexitfunc, ondblfunc)
select c.type, c.name, c.place, c.title, c.format, c.width, pg_temp.yes(c.width <> '0'), pg_temp.yes(c.typed),
       pg_temp.yes(c.judged), coalesce(pg_temp.kind_of(array[t.lines, 'tmp_dj_line'], c.name), '字符'),
       coalesce((select n.name from col n where n.type = c.type and n.enter and n.place > c.place
                 order by n.place limit 1), 'keydown'),
       c.leave, c.double
from col c join type t on t.code = c.type;

insert into kbxtable (djlx, lx, fieldname, fieldtitle, fieldtaborder, fieldwidth, canedit, ctrl3d, "isnull", v_default,
                      upmx, fldtype, onexitfunc, ondblfunc, oncreatefunc, expcontent)
select b.type, case b.control when 'edit' then 'B' when 'number' then 'B' when 'list' then 'L' when 'check' then 'C'
                              when 'total' then 'S' when 'words' then 'P' when 'date' then 'S' when 'line' then 'L' end,
       b.name, b.caption, b.place, b.width, b.edit, b.edit, b.required, b.start,
       case when b.control in ('total', 'words', 'line') then 'N' else 'Y' end,
       case when b.control in ('total', 'number') then '实数'
            else coalesce(pg_temp.kind_of(array[t.head], b.name), '字符') end,
       b.leave, b.double, case when b.control = 'list' and b.source not like '%/%' then b.source else '' end,
       case when b.control in ('total', 'words') then b.source else '' end
from box b join type t on t.code = b.type;

-- What one stage of an approval has signed is read only in the next ones.
update kbxtable k set canedit = 'N', ctrl3d = 'N', onexitfunc = '', ondblfunc = ''
from type t join type before on before.prefix = t.pulls join box b on b.type = before.code
where k.djlx = t.code and t.families like 'approval %' and k.fieldname = b.name
  and not exists (select from head h where h.owner = 'approval' and h.field = b.name);

insert into kbxtable (djlx, lx, fieldname, labtitle, fieldtaborder, upmx)
select djlx, 'A', fieldname, fieldtitle, fieldtaborder, upmx from kbxtable where lx <> 'C' and fieldwidth > 0;

insert into S_Info_FieldDictList (FieldName, FieldDictValue)
select b.name, v.value from (select distinct name, source from box where control = 'list' and source like '%/%') b,
       string_to_table(b.source, '/') with ordinality v(value, place)
order by b.name, v.place;

-- The toolbars. Entries are numbered 1 to 9, A to Z, those of a menu behind its own number.
create temp table entry as
select f.type, c."order" as place, c.parent, c.command, replace(c.caption, '{pulls}', coalesce(p.title, '')) as caption,
       regexp_replace(c.caption, '\(.*\)$', '') as name
from family f join command c on c.owner = f.name join type t on t.code = f.type
left join lateral (select s.title from type s where s.prefix = t.pulls limit 1) p on true;
delete from entry m
where m.command = '' and not exists (select from entry e where e.type = m.type and e.parent = m.name);

create temp table numbered as
select *, substr('123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ',
                 cast(row_number() over (partition by type, parent order by place) as integer), 1) as sign
from entry;
insert into menutab (djlx, lx, menubh, lctitle, functionname)
select e.type, 'M', coalesce(m.sign, '') || e.sign, e.caption, e.command
from numbered e left join numbered m on m.type = e.type and m.parent = '' and m.name = e.parent and e.parent <> '';

-- The save, the switches, and where lines come from.
create temp table step as
select f.type, r.kind, r."order" as place, replace(replace(r.name, '{head}', t.head), '{lines}', t.lines) as name
from family f join route r on r.owner = f.name join type t on t.code = f.type;
insert into djsavetb (djlx, lx, tbname, beizhu) select type, kind, name, place from step where name <> '';

insert into dj_gsetup (djlx, shezhibs, shezmc, shurz)
select t.code, s.name, s.title, coalesce(substring(t.switches from s.name || '=([^ ]*)'), s.value)
from type t, switch s where t.families ~ '^(document|prescription)';

insert into djbh_duiying (djlx, kpdjbh, zxdjbh) select code, pulls, prefix from type where pulls <> '';
insert into djbh_duiying_dingdan (djlx, dddjbh, zxdjbh) select code, orders, prefix from type where orders <> '';

-- The stored statements. Pieces of statements may hold pieces themselves.
create function pg_temp.whole(text text) returns text language plpgsql as $$
declare
    piece record;
begin
    for pass in 1 .. 2 loop
        for piece in select s.code, s.text from statement s where s."table" = '-' loop
            text := replace(text, piece.code, piece.text);
        end loop;
    end loop;
    return text;
end $$;
update statement set text = pg_temp.whole(text) where "table" <> '-';

create function pg_temp.of_type(text text, type type) returns text language sql as $$
    select replace(replace(replace(replace(text, '{head}', type.head), '{lines}', type.lines),
                           '{prefix}', type.prefix), '{title}', type.title)
$$;

-- A code such as TQ_JHF=JHF names the type whose words its statements take.
create temp table scheme as
select s."table", s."column", s.title, s.size, s.hidden, s.text, s.line,
       split_part(c.code, '=', 1) as code, split_part(c.code, '=', 2) as prefix
from statement s, string_to_table(s.code, ' ') c(code) where s."table" <> '-';

create temp table part as
select distinct on (s."table", s.code, c.name) s."table", s.code, c.name,
       coalesce(pg_temp.of_type(s.text, t), s.text) as text
from scheme s cross join string_to_table(s."column", ' ') c(name)
left join lateral (select k.* from type k join scheme o on o.prefix = k.prefix
                   where o.code = s.code and o."table" = s."table" and o.prefix <> '' order by k.code limit 1) t on true
where s."table" <> 'djlxfa'
order by s."table", s.code, c.name, s.line desc;

create temp table named as
select distinct on (s."table", s.code) s."table", s.code, coalesce(pg_temp.of_type(s.title, t), s.title) as title,
       split_part(s.size, 'x', 1) as width, split_part(s.size, 'x', 2) as height, s.hidden
from scheme s
left join lateral (select k.* from type k where k.prefix = s.prefix and s.prefix <> ''
                   order by k.code limit 1) t on true
where s.title <> '' order by s."table", s.code, s.line;

insert into zl_sel_fa (fangabh, fangamch, dialog_cap, dialog_wid, dialog_hei, undispflds, zdysqls)
select n.code, n.title, n.title, n.width, n.height, n.hidden, p.text
from named n join part p on (p."table", p.code) = (n."table", n.code) where n."table" = 'zl_sel_fa';

insert into djselefa (fangabh, fangamch, sql_text, m_sql, d_sql, delete_sql)
select p.code, n.title, p.def ->> 'sql_text', coalesce(p.def ->> 'm_sql', ''), coalesce(p.def ->> 'd_sql', ''),
       coalesce(p.def ->> 'delete_sql', '')
from (select "table", code, jsonb_object_agg(name, text) as def from part group by "table", code) p
join named n on (n."table", n.code) = (p."table", p.code) where p."table" = 'djselefa';

insert into dj_shgl (shenhid, dialog_cap, xuanzmc_z, xuanzmc_f, qdbutmc_z, qdbutmc_f, tt_sql_z, tt_sql_f, mx_sql_z,
                     mx_sql_f, shmbtb, bzfld, whouser, whoriqi, whoyijian)
select p.code, r.dialog_cap, r.xuanzmc_z, r.xuanzmc_f, r.qdbutmc_z, r.qdbutmc_f, r.tt_sql_z, r.tt_sql_f, r.mx_sql_z,
       r.mx_sql_f, r.shmbtb, r.bzfld, r.whouser, r.whoriqi, r.whoyijian
from (select code, jsonb_object_agg(name, text) as def from part where "table" = 'dj_shgl' group by code) p,
     jsonb_populate_record(null::dj_shgl, p.def) r;

insert into dj_shanchu_fa (fangabh, fangamch, tt_sql_z, tt_sql_f, mx_sql_z, mx_sql_f, sql_back, sql_unback)
select p.code, r.fangamch, r.tt_sql_z, r.tt_sql_f, r.mx_sql_z, r.mx_sql_f, r.sql_back, r.sql_unback
from (select code, jsonb_object_agg(name, text) as def from part where "table" = 'dj_shanchu_fa' group by code) p,
     jsonb_populate_record(null::dj_shanchu_fa, p.def) r;

-- The rows that the boxes of a head fill, twelve columns each.
create function pg_temp.rows_of(code text) returns integer language plpgsql as $$
declare
    total integer := 0;
    free integer := 0;
    needed integer;
begin
    for needed in select width from box
                  where type = code and width > 0 and control not in ('total', 'words', 'line') order by place loop
        if needed > free then
            total := total + 1;
            free := 12;
        end if;
        free := free - needed;
    end loop;
    return total;
end $$;

-- The types themselves; a saved document is read by the statement of the last family that has one.
insert into djlxfa (djlx, djbs, lxmch, lxsm, runtitle, mxactive, cannewmx, tdheight, qtheight, rv_hz_sql, rv_mx_sql)
select t.code, t.prefix, t.title, t.title, t.title, t.mxactive, case t.append when 'N' then 'N' else 'Y' end,
       10 + 34 * pg_temp.rows_of(t.code), 64,
       coalesce(pg_temp.of_type(v.def ->> 'rv_hz_sql', t), ''), coalesce(pg_temp.of_type(v.def ->> 'rv_mx_sql', t), '')
from type t left join lateral (
    select jsonb_object_agg(s."column", s.text order by f.step) as def
    from family f join scheme s on s."table" = 'djlxfa' and s.code = f.name where f.type = t.code) v on true;
