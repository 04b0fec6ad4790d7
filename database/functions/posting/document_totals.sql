-- What the head of a document says about its lines: only sums that they have.
create or replace function document_totals(rule S_BillPosting, lines tmp_dj_line[]) returns jsonb
language sql stable as $$
    select jsonb_build_object('djlx', rule.djlx, 'djbs', rule.djbs) || case when cardinality(lines) = 0 then '{}' else (
        select jsonb_build_object('je', amount, 'hsje', coalesce(case when rule.jefld = 'je' then with_tax end, amount),
                                  'she', coalesce(tax, 0),
                                  'ml', coalesce(margin, 0), 'chbje', coalesce(cost, 0), 'lshe', coalesce(retail, 0))
               || case when rule.movement = 'move' then jsonb_build_object('dbje', moved) else '{}' end
        from (select coalesce(sum(line_value(l, rule.jefld)), 0) as amount, sum(l.hsje) as with_tax, sum(l.she) as tax,
                     sum(l.ml) as margin, sum(l.chbje) as cost, sum(l.lshje) as retail,
                     sum(l.dbje) as moved from unnest(lines) l) s) end;
$$;
