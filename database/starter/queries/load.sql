-- Makes the definitions of the queries from the files beside this one.
create temp table box (query text, place integer, name text, caption text, operator text, field text, width integer);
create temp table page (query text, title text, page text, statement text, detail text);
\copy box from 'boxes.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy page from 'pages.sql.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into queryfa (queryid, runtitle, tdheight, qtheight)
select query, min(title), 10 + 34 * (select ceil(sum(width) / 12.0) from box where box.query = page.query), 34
from page group by query;

insert into queryfmx (queryid, lx, paraid, labtitle, fieldtaborder)
select query, 'L', name, caption, place from box;
insert into queryfmx (queryid, lx, paraid, paragx, fieldname, fieldtaborder, fieldwidth, ondblfunc)
select query, 'P', name, operator, field, place, width, case field when 'rq' then 'getrq' else '' end from box;

insert into qrpage (queryid, pageid, pagecap, datasetid, datasetchn)
select query, 'page_' || query, page, 'rows_' || query, page from page;
insert into queryset (queryid, datasetid, datasetchn, zdysqls, havezcx, zcxsqls)
select query, 'rows_' || query, page, statement, case detail when '' then 'N' else 'Y' end, detail from page;
