-- Makes the definitions of the queries from the files beside this one.
create temp table box (query text, place integer, name text, caption text, operator text, field text, width integer,
                       pick text);
create temp table page (line serial, query text, title text, page text, statement text, detail text);
\copy box from 'boxes.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
\copy page (query, title, page, statement, detail) from 'pages.sql.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

-- Pieces may hold pieces themselves. In a detail their parameters are the boxes, but for the three that come from the
-- login.
create function pg_temp.whole(text text, boxes text default '') returns text language plpgsql as $$
declare
    piece record;
begin
    for pass in 1 .. 4 loop
        for piece in
            select p.page, regexp_replace(p.statement, ':(?!username|zydengji|fdbs)', ':' || boxes, 'g') as statement
                     from page p where p.query = '-' loop
            text := replace(text, piece.page, piece.statement);
        end loop;
    end loop;
    return text;
end $$;

create temp table whole as
select query, title, page,
       query || coalesce('_' || nullif(row_number() over (partition by query order by line), 1), '') as name,
       pg_temp.whole(statement) as statement, pg_temp.whole(detail, 'hz_') as detail
from page where query <> '-';

-- The rows that the boxes fill, twelve columns each.
create function pg_temp.rows_of(code text) returns integer language plpgsql as $$
declare
    total integer := 0;
    free integer := 0;
    needed integer;
begin
    for needed in select width from box where query = code order by place loop
        if needed > free then
            total := total + 1;
            free := 12;
        end if;
        free := free - needed;
    end loop;
    return total;
end $$;

insert into queryfa (queryid, runtitle, tdheight, qtheight)
select distinct query, title, 10 + 34 * pg_temp.rows_of(query), 34 from whole;

insert into queryfmx (queryid, lx, paraid, labtitle, fieldtaborder)
select query, 'L', name, caption, place from box;
insert into queryfmx (queryid, lx, paraid, paragx, fieldname, fieldtaborder, fieldwidth, ondblfunc)
select query, 'P', name, operator, field, place, width, pick from box;

insert into qrpage (queryid, pageid, pagecap, datasetid, datasetchn)
select query, 'page_' || name, page, 'rows_' || name, split_part(page, '(', 1) from whole;
insert into queryset (queryid, datasetid, datasetchn, zdysqls, havezcx, zcxsqls)
select query, 'rows_' || name, split_part(page, '(', 1), statement, case detail when '' then 'N' else 'Y' end, detail
from whole;
