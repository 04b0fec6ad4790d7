-- Makes the print templates from the files beside this one; README.md says how.
create temp table template (codes text, kind text, name text, file text, without text);
create temp table page (line serial, file text, text text);
\copy template from 'templates.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy page (text) from 'approval.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'approval' where file is null;
\copy page (text) from 'case.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'case' where file is null;
\copy page (text) from 'cold.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'cold' where file is null;
\copy page (text) from 'count.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'count' where file is null;
\copy page (text) from 'counted.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'counted' where file is null;
\copy page (text) from 'debt.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'debt' where file is null;
\copy page (text) from 'delivery.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'delivery' where file is null;
\copy page (text) from 'document.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'document' where file is null;
\copy page (text) from 'invoice.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'invoice' where file is null;
\copy page (text) from 'labels.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'labels' where file is null;
\copy page (text) from 'list.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'list' where file is null;
\copy page (text) from 'order.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'order' where file is null;
\copy page (text) from 'pay.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'pay' where file is null;
\copy page (text) from 'points.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'points' where file is null;
\copy page (text) from 'receipt.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'receipt' where file is null;
\copy page (text) from 'record.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'record' where file is null;
\copy page (text) from 'settlement.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'settlement' where file is null;
\copy page (text) from 'shipment.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'shipment' where file is null;
\copy page (text) from 'slip.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'slip' where file is null;
\copy page (text) from 'topup.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'topup' where file is null;

-- Count sheets, tills and settlements print from windows of their own.
create temp table report as
select code, t.kind, t.name, t.file, t.without from template t, string_to_table(t.codes, ' ') code where codes <> '*';
insert into report
select d.djlx, t.kind, '', t.file, t.without from template t, djlxfa d
where t.codes = '*' and d.mxactive = 'Y' and d.rv_hz_sql <> '' and d.djlx in (select djlx from mxtable)
  and d.djlx not in ('324', '810', '813', '814') and d.djlx not in (select code from report where name = '');
update report set name = lxmch from djlxfa where djlx = code and name = '';

-- The general ones print the columns that the window of the type shows, some narrower or wider than there.
create temp table printed as
select r.code, r.file, c.place, c.title, c.text, c.sum, c.look, coalesce(w.width, c.width) as width
from report r
join (select djlx, 0 as place, '' as field, '行' as title, '[行号]' as text, '合计' as sum, 'align=center' as look,
      46 as width
      from djlxfa
      union all
      select m.djlx, m.displayorder, lower(m.fieldname), m.fieldtitle, format('[%s]', m.fieldname),
             case when s.djlx is not null or m.fieldname ~* 'sh?l$' then format('[合计(%s)]', m.fieldname) else '' end,
             case when m.dispformat <> '' then 'align=right format=' || m.dispformat
                  when m.fieldname in ('dw', 'sxrq', 'baozhiqi') then 'align=center' else 'align=left' end,
             m.gridwidth::integer
      from mxtable m
      left join kbxtable s on s.djlx = m.djlx and s.lx = 'S' and s.expcontent ~* ('\m' || m.fieldname || '\M')
      where m.isactive = 'Y') c on c.djlx = r.code
left join (values ('spmch', 170), ('shpgg', 104), ('shengccj', 160), ('dw', 46), ('beizhu', 60),
           ('gsp_check', 74)) w(field, width)
  on w.field = c.field
where r.file in ('document', 'slip') and c.field <> all (string_to_array(r.without, ' '));

-- A sheet lies down when its columns would get too narrow.
create temp table paper as
select code, pixels, file = 'document' and pixels > 1050 as lies,
       case when file = 'slip' then 213 when pixels > 1050 then 273 else 186 end as width
from (select code, file, sum(width) as pixels from printed group by code, file) p;

create temp table cell as
select code, c.place, c.title, c.text, c.sum, c.look,
       round((sum(c.width) over places - c.width) * p.width * 1.0 / p.pixels) as x,
       round(sum(c.width) over places * p.width * 1.0 / p.pixels) as edge
from paper p join printed c using (code)
window places as (partition by code order by c.place);

create function pg_temp.cell(cell cell, text text, look text) returns text language sql as
$$ select format('text box=%s,0,%s,6 frame=all %s text="%s"', cell.x, cell.edge - cell.x, look, text) $$;

-- The boxes of the head lie as they do in the window, in rows of twelve columns. The last one fills its row.
create function pg_temp.flowed(type text, kinds text) returns table (x integer, y integer, width integer, text text)
language plpgsql as $$
begin
    x := 0;
    y := 0;
    for width, text in select fieldwidth, format('%s：[%s]', fieldtitle, fieldname) from kbxtable
                       where djlx = type and fieldwidth > 0 and strpos(kinds, lx) > 0 and fieldname <> 'username'
                       order by fieldtaborder loop
        if x + width > 12 then
            x := 0;
            y := y + 1;
        end if;
        return next;
        x := x + width;
    end loop;
end $$;

create temp table box as
select r.code, f.x, f.y, f.text, coalesce(lead(f.x) over (partition by r.code, f.y order by f.x), 12) - f.x as width
from report r, pg_temp.flowed(r.code, case r.file when 'approval' then 'BLCS' else 'BL' end) f
where r.file in ('document', 'slip', 'approval');

create temp table filled as
select p.code, c.titles, c."row", c.sums, h.boxes, h.height,
       case when p.lies then '297x210' else '210x297' end as paper, p.width,
       case when w.field <> ''
           then format(e'text box=0,6,%s,6 frame=all text="金额大写：[%s]"', p.width, w.field) else '' end as words,
       case when w.field <> '' then 12 else 6 end as sumsheight,
       case when c."row" ~ 'spmch' then $$ if="[spmch] <> ''"$$ else '' end as begun,
       case when b.headtb = 'cwk'
           then $$[如果(dj_chonghong = '是', '（冲红' & chonghdjbh & '）', '')]$$ else '' end as reversed
from paper p
join (select code, string_agg(pg_temp.cell(c, title, 'align=center'), e'\n' order by place) as titles,
             string_agg(pg_temp.cell(c, text, look), e'\n' order by place) as "row",
             string_agg(pg_temp.cell(c, sum, look), e'\n' order by place) as sums
      from cell c group by code) c using (code)
join (select code, 25 + 6 * max(y) as height,
             string_agg(format('text box=%s,%s,%s,6 text="%s"', round(b.x * p.width / 12.0, 1), 17 + y * 6,
                               round(b.width * p.width / 12.0, 1), text), e'\n' order by y, x) as boxes
      from box b join paper p using (code) group by code) h using (code)
left join (select djlx, fieldname as field from kbxtable where lx = 'P') w on w.djlx = p.code
join S_BillPosting b on b.djlx = p.code;

insert into filled (code, height, boxes)
select code, 13 * (max(y) + 1),
       string_agg(format('text box=%s,%s,%s,13 frame=all text="%s"%s', x * 15.5, y * 13, width * 15.5,
                         case when width = 1 then replace(text, '：', '\n') else text end, -- 同意 stands above its 是
                         case when width = 1 then ' align=center' else '' end), e'\n'
                  order by y, x)
from box join report using (code) where file = 'approval' group by code;

create function pg_temp.whole(text text, title text, f filled) returns text language plpgsql as $$
declare
    part record;
begin
    for part in select * from jsonb_each_text(coalesce(to_jsonb(f), '{}') || jsonb_build_object('title', title)) loop
        text := replace(text, format('{%s}', part.key), coalesce(part.value, ''));
    end loop;
    return text;
end $$;

-- Ids are the same in every database of a chain.
insert into S_Report (ReportID, ReportCode, ReportName, ReportType, ReportFileName, ReportData)
select format('{%s}', upper(cast(md5('report:' || r.code || r.name) as uuid)::text)), r.code, r.name, r.kind,
       format('%s_%s.frf', r.code, r.name),
       convert_to(replace(pg_temp.whole(p.text, r.name, f), '{partner}',
                          case when b.comesin then '发货单位' else '收货单位' end), 'UTF8')
from report r left join S_BillPosting b on b.djlx = r.code
join (select file, string_agg(text, e'\n' order by line) || e'\n' as text from page group by file) p using (file)
left join filled f using (code)
where f.code is not null or r.file not in ('document', 'slip');
