-- What stored documents, but for one, have taken from the lines of another one, by RowGuid. What an inspection rejects
-- is taken too; what has been given up is not, and a price agreed afterwards takes nothing.
create or replace function taken_from(xgdjbh text, except_by text default '') returns table (line text,
        quantity numeric)
language sql stable as $$
    select t.line, sum(t.quantity) from (
        select l.xgRowGuid as line, abs(sum(l.shl)) - sum(l.zuofshl) as quantity from jxddmx l
        where l.xgdjbh = taken_from.xgdjbh and l.djbh <> except_by group by l.xgRowGuid
        union all
        select l.xgRowGuid, abs(sum(l.shl)) - sum(l.zuofshl) from gsp_jxdjmx l
        where l.xgdjbh = taken_from.xgdjbh and l.djbh <> except_by
        group by l.xgRowGuid
        union all
        select l.xgRowGuid, abs(sum(l.shl + l.jshshl)) - sum(l.zuofshl) from jxdjmx l
        where l.xgdjbh = taken_from.xgdjbh and l.djbh <> except_by group by l.xgRowGuid
        union all
        select l.xgRowGuid, abs(sum(l.shl + l.diaorsl + l.diaocsl + l.baosshl + l.baoyshl)) from ywmxk l
        where l.xgdjbh = taken_from.xgdjbh and l.djbh <> except_by
          and (rule_of(l.djbh)).movement is distinct from 'price' group by l.xgRowGuid
    ) t group by t.line;
$$;
