-- The last document that names a stored one, or one of its lines, as its source. What was taken back again or given up
-- doesn't count.
create or replace function later_document(djbh text, line text default null) returns text
language sql stable as $$
    select max(l.djbh) from (
        select l.djbh, l.xgRowGuid from jxddmx l where l.xgdjbh = later_document.djbh and l.shl <> l.zuofshl
        union all select l.djbh, l.xgRowGuid from gsp_jxdjmx l
        where l.xgdjbh = later_document.djbh and l.shl <> l.zuofshl
        union all select l.djbh, l.xgRowGuid from jxdjmx l
        where l.xgdjbh = later_document.djbh and l.shl + l.jshshl <> l.zuofshl
        union all select l.djbh, l.xgRowGuid from ywmxk l
        where l.xgdjbh = later_document.djbh and l.is_chonghong <> '是') l
    where line is null or l.xgRowGuid = line;
$$;
