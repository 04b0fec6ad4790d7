-- Tax and expiry, by the cases that the client is held to as well (LineRulesTest).
create temp table cases (rule text, value text, by integer, result text);
\copy cases from 'tests/database/rules.tsv' with (format csv, delimiter E'\t', header)
select c.*, got from cases c
cross join lateral (select case value when 'today' then to_char(current_date + by, 'yyyy-mm-dd')
                                      when 'month' then to_char(current_date + by, 'yyyy-mm') else value end as day) d
cross join lateral (select case rule when 'net of tax' then net_of_tax(value::numeric, by)::text
                                     when 'with tax' then with_tax(value::numeric, by)::text
                                     else case when expired(day) then 'over' when expired(day, 180) then 'soon'
                                         else 'good' end end as got) g
where got <> result;
