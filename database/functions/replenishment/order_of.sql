-- The order or request with which goods come that are taken from a line of a document, whatever papers lie between; ''
-- without one.
create or replace function order_of(xgdjbh text, xgRowGuid text) returns text
language plpgsql stable as $$
declare
    source S_BillPosting;
    paper text := xgdjbh;
    line text := xgRowGuid;
begin
    while paper <> '' loop
        source := rule_of(paper);
        if source.requests or lower(source.linetb) = 'jxddmx' then
            return paper;
        elsif coalesce(source.linetb, '') = '' then
            return '';
        end if;
        execute format('select max(l.xgdjbh), max(l.xgRowGuid) from %I l where (l.djbh, l.RowGuid) = ($1, $2)', lower(source.linetb))
        into paper, line using paper, line;
    end loop;
    return '';
end $$;
