-- The documents that a settlement settled, each with how much of it.
create or replace function settled_documents(djbh text)
returns table (djbh text, rq text, dwmch text, ywy text, hsje numeric, cysyfk numeric)
language sql stable as $$
    select o.djbh, min(o.rq), p.dwmch, (array_agg(o.ywy order by o.dj_sn))[1], sum(o.hsje), sum(d.jiesje)
    from DAT_js_mxls d join mxysyf o using (djbh, dj_sn) left join mchk p using (dwbh)
    where d.jsdjbh = settled_documents.djbh group by o.djbh, p.dwmch order by 2, 1;
$$;
