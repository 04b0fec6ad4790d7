-- Numbers the lines of an open document anew, in the order that its type is stored and printed in (ONSORTFLD).
create or replace function sort_lines(gzid text, rule S_BillPosting) returns void
language plpgsql as $$
declare
    sorted text;
begin
    select string_agg(quote_ident(lower(trim(c))), ', ') into sorted
    from dj_gsetup s, string_to_table(s.shurz, ';') c
    where s.djlx = rule.djlx and s.shezhibs = 'ONSORTFLD' and trim(c) <> '';
    if sorted is null or rule.linetb = '' then
        return;
    end if;
    execute format('update %1$s l set dj_sn = n.place, dj_sort = n.place
                    from (select dj_sn, max(dj_sn) over () + 5000 + row_number() over (order by %2$s) as place from %1$s
                          where gzid = $1) n
                    where l.gzid = $1 and l.dj_sn = n.dj_sn', work_table(rule), sorted) using gzid;
exception when undefined_column then
    perform refuse(1, '按字段打印排序出错，请检查排序字段');
end $$;
