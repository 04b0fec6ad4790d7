-- A type of document is its row in S_BillPosting: under another prefix it does the same, and refuses the same.
\ir posting/documents.sql
\ir posting/invariants.sql
\ir posting/expect.sql
\o /dev/null
select dwbh as partner from mchk where OperationMode like '%生产%' limit 1 \gset
select hw as store from huoweizl where hw not in ('HWI00000001', 'HWI00001000', 'HWI00001001') order by hw limit 1 \gset
select save('120', jsonb_build_object('dwbh', :'partner'), jsonb_build_array(jsonb_build_object(
    'spid', g.spid, 'shl', 10, 'hshj', 11.3, 'pihao', g.pihao, 'sxrq', g.sxrq, 'hw', 'HWI00000001')))
from (values ('SPH00000094', 'GOOD', '2099-05'), ('SPH00000094', 'OLD', '2020-05')) g(spid, pihao, sxrq);
update mchk set xsxde = 100 where dwbh = :'partner';

-- What comes of documents of these types, each taking from the one before. Nothing of it stays.
create function outcome(types text[], line jsonb) returns text
language plpgsql as $$
declare
    rule S_BillPosting;
    type text;
    number text := '';
    head constant jsonb := jsonb_build_object('dwbh', line -> 'dwbh', 'duifbsh', line -> 'dwbh', 'hw', 'HWI00000001',
                                              'dchw', 'HWI00000001', 'drhw', line -> 'store', 'to_fdbs', 'WWW',
                                              'from_fdbs', 'WWW');
    said text := '';
begin
    foreach type in array types loop
        rule := posting_rule(type);
        number := save(type, head,
                       jsonb_build_array(jsonb_build_object('spid', 'SPH00000094', 'hw', 'HWI00000001', 'shpshl', 1,
                                                            'pdbz', '是',
            rule.shlfld, 2, rule.jefld, 20, 'hshj', 11.3, 'xgdjbh', number, 'recnum', 1) || line));
        execute format('select $1
                               || string_agg(concat_ws('' '', '' |'', line_quantity(to_jsonb(l)),
                                                       to_jsonb(l) ->> ''je'', to_jsonb(l) ->> ''is_zx''), '''')
                        from %I l where l.djbh = $2', lower(rule.linetb)) into said using said, number;
    end loop;
    raise exception using message = concat_ws(' ', said,
        (select string_agg(concat_ws(' ', '; ledger', s.rkshl, s.rkje, s.chkshl, s.chkje, s.xshe, s.pihao), '' order by s.plh) from splsk s where s.djbh = number),
        (select concat_ws(' ', '; owed', m.yshye, m.yfye) from mchk m where m.dwbh = line ->> 'dwbh'),
        (select concat_ws(' ', '; last price', f.zhjj) from spkfjc f where f.spid = 'SPH00000094'),
        (select string_agg(concat_ws(' ', '; sold at', t.lasthshsj), '') from tejia t where t.spid = 'SPH00000094'));
exception when others then
    return regexp_replace(sqlerrm, '[A-Z]{3}[A-Z0-9]{5,}', 'number', 'g');
end $$;

create temp table situation as
select array[b.djlx] as types, s.line || jsonb_build_object('dwbh', :'partner', 'store', :'store') as line
from S_BillPosting b cross join (values
    ('{}'::jsonb), ('{"pihao": "OLD"}'), ('{"gsp_check": "不合格"}'), ('{"shl": 50}'), ('{"shl": -1}'), ('{"sxrq": "2098-02-30"}')) s(line)
where to_regclass(work_table(b)) is not null and b.movement not in ('settle', 'bill', 'points')
union all
select t.types::text[], jsonb_build_object('dwbh', :'partner', 'store', :'store', 'gsp_check', c)
from (values ('{100,110,111,112,120}'), ('{220,221,222,223}'), ('{420,421,422}'), ('{431,432,433}')) t(types)
cross join (values ('合格'), ('不合格')) c(c);
alter table situation add was text;
update situation set was = outcome(types, line);

create function renamed(prefix text) returns text
language sql as $$ select translate(prefix, 'ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'BCDEFGHIJKLMNOPQRSTUVWXYZA') $$;
do $$
declare
    type record;
begin
    for type in select b.djbs, work_table(b) as lines, lower('tmp_dj_' || renamed(b.djbs) || b.djlx) as renamed
        from S_BillPosting b loop
        if to_regclass(type.lines) is not null then
            execute format('alter table %s rename to %I', type.lines, type.renamed);
        end if;
        perform number_series(renamed(type.djbs));
    end loop;
end $$;
update S_BillPosting set djbs = renamed(djbs);
update djlxfa set djbs = renamed(djbs);
\o
select types, line - '{dwbh,store}'::text[], was, isnow from situation, outcome(types, line) isnow where was <> isnow;

-- What failed its inspection is refused, or goes no further, but for goods that come back from a store: those are set aside. The
-- law holds for every type that sells.
select types, line ->> 'gsp_check', was from situation
where cardinality(types) > 1 and types <> '{431,432,433}' and (line ->> 'gsp_check' = '不合格') <> (was ~ '只剩 0|检验不合格')
   or types <@ '{212,220,228,420}' and line ->> 'pihao' = 'OLD' and was !~ '已过有效期';
