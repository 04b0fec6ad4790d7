-- What a paper has taken from another one and won't use is open there again, along every chain of papers.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
update mchk set xsxde = 0;
create function opened(djbh text) returns numeric
language sql as $$ select sum(quantity) from open_lines(djbh) $$;

-- 10 pieces, taken on from paper to paper, of which the last one takes 8.
create function papers(pihao text, types text[]) returns text[]
language plpgsql as $$
declare
    line jsonb := jsonb_build_object('spid', 'SPH00000094', 'hshj', 10, 'hw', 'HWI00000001', 'pihao', pihao, 'sxrq', '2099-01');
    papers text[];
begin
    for i in 1 .. cardinality(types) loop
        papers := papers || save(types[i], '{"dwbh": "DWI00000002", "hw": "HWI00000001"}',
                                 jsonb_build_array(line || jsonb_build_object('shl', case when i < cardinality(types) then 10 else 8 end)));
        execute format('select $1 || jsonb_build_object(''xgdjbh'', djbh, ''recnum'', dj_sn, ''xgrowguid'', RowGuid,
                                                        ''guidpici'', to_jsonb(l) ->> ''guidpici'') from %I l where djbh = $2',
                       lower((rule_of(papers[i])).linetb)) into line using line, papers[i];
    end loop;
    return papers;
end $$;
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPH00000094", "shl": 99, "hshj": 10, "hw": "HWI00000001", "pihao": "HERE", "sxrq": "2099-01"}]');
create temp table chains as
select types, pihao, papers(pihao, string_to_array(types, ' '))
from (values ('100 110 111 112 120', 'COMES'), ('120 121 122 123', 'COMES'), ('210 212 220', 'HERE'),
             ('220 221 222 223', 'HERE'), ('420 421 422', 'HERE'), ('431 432 433', 'HERE')) c(types, pihao);
select after('papers');
select delete_document(papers[i]), expect(types || ' ' || i, opened(papers[i - 1]), 2.00)
from chains, lateral (select i from generate_series(cardinality(papers) - 1, 2, -1) i) p;
select after('rests deleted');

-- A rest that is withdrawn and comes back, and the last paper when it is taken back, leave all lists in agreement.
select format('select %s(%L)', what, papers[i]), format('select after(%L)', concat_ws(' ', what, i, types))
from (select types, papers(pihao, string_to_array(types, ' ')) as papers from chains) c
cross join lateral generate_series(cardinality(papers) - 1, cardinality(papers)) i
cross join lateral unnest(case when i = cardinality(papers) then '{red_reverse}'::text[]
                               when (rule_of(papers[i])).movement = 'none' then '{withdraw_document, restore_document}' end) what \gexec

-- An order that is withdrawn leaves its plan to others, and comes back only while nobody has taken that.
select papers('', '{100, 110, 111}') as papers \gset
select delete_document((:'papers'::text[])[3]), withdraw_document((:'papers'::text[])[2]);
select expect('plan', opened((:'papers'::text[])[1]), 10.00);
select save('110', '{"dwbh": "DWI00000002"}', jsonb_build_array(jsonb_build_object(
    'spid', 'SPH00000094', 'hshj', 10, 'shl', 1, 'xgdjbh', (:'papers'::text[])[1], 'recnum', 1))) as other \gset
select refused(format('select restore_document(%L)', (:'papers'::text[])[2]), '3', '不能恢复');
select delete_document(:'other'), restore_document((:'papers'::text[])[2]);
select expect('planned and ordered', array[opened((:'papers'::text[])[1]), opened((:'papers'::text[])[2])], array[0.00, 10.00]);
select after('withdrawn and restored');

-- What only a withdrawn paper has named can be taken back, and then that one doesn't come back.
create temp table given_up as select papers(pihao, types) as papers from (values ('COMES', '{120, 121}'::text[]), ('HERE', '{220, 221}')) t(pihao, types);
select withdraw_document(papers[2]), red_reverse(papers[1]) from given_up;
select refused(format('select restore_document(%L)', papers[2]), '3', '不能恢复') from given_up;
select after('taken back beside a withdrawn paper');
\o
select * from faults;
