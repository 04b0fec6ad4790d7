-- Makes the print templates from the files beside this one; README.md says how.
create temp table template (codes text, kind text, name text, file text);
create temp table page (line serial, file text, text text);
\copy template from 'templates.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy page (text) from 'delivery.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'delivery' where file is null;
\copy page (text) from 'document.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'document' where file is null;
\copy page (text) from 'receipt.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'receipt' where file is null;
\copy page (text) from 'slip.frf' with (format csv, delimiter E'\t', quote E'\b', null '\N')
update page set file = 'slip' where file is null;

-- Documents without a template of their own take the general one.
create temp table report as
select code, t.kind, t.name, t.file from template t, string_to_table(t.codes, ' ') code;
insert into report
select djlx, '单据报表', '', 'document' from djlxfa
where mxactive = 'Y' and djlx not in ('324', '810', '813', '814') and djlx not in (select code from report);
update report set name = lxmch from djlxfa where djlx = code and name = '';

-- The general ones print what the window of the type shows. A sheet lies down when its columns would get too narrow.
create temp table paper as
select r.code, r.file, c.pixels, r.file = 'document' and c.pixels > 1100 as lies,
       case when r.file = 'slip' then 213 when c.pixels > 1100 then 273 else 186 end as width
from report r
join (select djlx, 40 + sum(gridwidth::integer) as pixels from mxtable where isactive = 'Y' group by djlx) c on c.djlx = r.code
where r.file in ('document', 'slip');

create temp table cell as
select p.code, c.place, c.title, c.text, c.sum, c.look,
       round((sum(c.pixels) over places - c.pixels) * p.width * 1.0 / p.pixels, 1) as x,
       round(sum(c.pixels) over places * p.width * 1.0 / p.pixels, 1) as edge
from paper p
join (select djlx, 0 as place, '行' as title, '[行号]' as text, '合计' as sum, 'align=center' as look, 40 as pixels from djlxfa
      union all
      select m.djlx, m.displayorder, m.fieldtitle, format('[%s]', m.fieldname),
             case when s.djlx is not null then format('[合计(%s)]', m.fieldname) else '' end,
             case when m.dispformat <> '' then 'align=right format=' || m.dispformat else 'align=left' end,
             m.gridwidth::integer
      from mxtable m
      left join kbxtable s on s.djlx = m.djlx and s.lx = 'S' and s.expcontent ~* ('\m' || m.fieldname || '\M')
      where m.isactive = 'Y') c on c.djlx = p.code
window places as (partition by p.code order by c.place);

create function pg_temp.cell(cell cell, text text, look text) returns text language sql as
$$ select format('text box=%s,0,%s,6 frame=all %s text="%s"', cell.x, cell.edge - cell.x, look, text) $$;

create temp table filled as
select p.code, c.titles, c."row", c.sums, h.boxes, h.height,
       case when p.lies then '297x210' else '210x297' end as paper, p.width,
       case when c."row" ~ 'spmch' then $$ if="[spmch] <> ''"$$ else '' end as begun
from paper p
join (select code, string_agg(pg_temp.cell(c, title, 'align=center'), e'\n' order by place) as titles,
             string_agg(pg_temp.cell(c, text, look), e'\n' order by place) as "row",
             string_agg(pg_temp.cell(c, sum, look), e'\n' order by place) as sums
      from cell c group by code) c using (code)
-- The boxes of the head, three in a row.
join (select code, 19 + 6 * (max(place) / 3 + 1) as height,
             string_agg(format('text box=%s,%s,%s,6 text="%s：[%s]"', place % 3 * width / 3, 17 + place / 3 * 6, width / 3,
                               fieldtitle, fieldname), e'\n' order by place) as boxes
      from (select p.code, p.width, k.fieldtitle, k.fieldname,
                   row_number() over (partition by p.code order by k.fieldtaborder) - 1 as place
            from paper p join kbxtable k on k.djlx = p.code
            where k.lx in ('B', 'L') and k.fieldwidth > 0 and lower(k.fieldname) <> 'username') box
      group by code) h using (code);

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
       format('%s_%s.frf', r.code, r.name), convert_to(pg_temp.whole(p.text, r.name, f), 'UTF8')
from report r
join (select file, string_agg(text, e'\n' order by line) || e'\n' as text from page group by file) p using (file)
left join filled f using (code)
where f.code is not null or r.file not in ('document', 'slip');
