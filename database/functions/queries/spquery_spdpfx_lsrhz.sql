-- The retail sales of a goods by day.
create or replace function SPQuery_spdpfx_lsrhz(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (rq text, shl numeric, sshje numeric, chbje numeric, ml numeric)
language sql stable as $$
    select l.rq, sum(l.shl), sum(l.sshje), sum(l.chbje), sum(l.ml) from sold_lines l
    where l.spid = SPQuery_spdpfx_lsrhz.spid and l.rq >= left(BeginDate, 10) group by l.rq order by l.rq;
$$;
