-- The documents that a settlement settles, each with what it comes to and how much of it is settled: of a saved
-- settlement, or of what a workstation has ready.
create or replace function settled_documents(djbh text default '', clientid text default '')
returns table (djbh text, rq text, dwmch text, ywy text, hsje numeric, cysyfk numeric)
language sql stable as $$
    select o.djbh, min(o.rq), p.dwmch, (array_agg(o.ywy order by o.dj_sn))[1], sum(o.hsje), s.settled
    from (select l.djbh, sum(l.jiesje) as settled
          from (select d.djbh, d.jiesje from DAT_js_mxls d where d.jsdjbh = settled_documents.djbh
                union all
                select t.djbh, t.jiesje from tmp_js_mxls t where t.clientid = settled_documents.clientid) l
          group by l.djbh) s
    join mxysyf o using (djbh) left join mchk p using (dwbh)
    group by o.djbh, p.dwmch, s.settled order by 2, 1;
$$;
