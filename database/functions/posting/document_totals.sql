-- What the head of a document says about its lines.
create or replace function document_totals(rule S_BillPosting, lines jsonb[]) returns jsonb
language sql stable as $$
    select jsonb_build_object('djlx', rule.djlx, 'djbs', rule.djbs) || case when cardinality(lines) = 0 then '{}' else (
        select jsonb_build_object('je', sum(line_number(l, rule.jefld)), 'she', sum(line_number(l, 'she')),
                                  'hsje', sum(line_number(l, case when l ? 'hsje' and rule.jefld = 'je' then 'hsje' else rule.jefld end)),
                                  'ml', sum(line_number(l, 'ml')), 'chbje', sum(line_number(l, 'chbje')),
                                  'lshe', sum(line_number(l, 'lshje')))
        from unnest(lines) l) end;
$$;
