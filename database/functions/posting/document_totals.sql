-- What the head of a document says about its lines.
create or replace function document_totals(rule S_BillPosting, lines jsonb[]) returns jsonb
language sql stable as $$
    select jsonb_build_object('djlx', rule.djlx, 'djbs', rule.djbs) || case when cardinality(lines) = 0 then '{}' else (
        select jsonb_object_agg(total.name, total.sum)
        from (select name, sum(line_number(l, field)) as sum
              from unnest(lines) l
              cross join lateral (values ('je', rule.jefld), ('hsje', case when l ? 'hsje' and rule.jefld = 'je' then 'hsje' else rule.jefld end),
                                         ('she', 'she'), ('ml', 'ml'), ('chbje', 'chbje'), ('lshe', 'lshje'),
                                         ('dbje', case rule.movement when 'move' then 'dbje' end)) t(name, field)
              where field is not null
              group by name) total) end;
$$;
