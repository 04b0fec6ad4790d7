-- Adds documents to the invoice that the workstation makes, with what isn't invoiced yet of their lines: the last part
-- of a line takes the rest of its amount. Lines of which nothing is left aren't on the invoice; those that it has
-- already stay as they were typed.
create or replace function add_to_invoice(clientid text, documents text) returns void
language plpgsql as $$
begin
    insert into temp_fapiao_hz (clientid, djbh, yuankpze, ywy, bm, dwbh)
    select add_to_invoice.clientid, c.djbh, c.hsje, c.ywy, c.bm, c.dwbh
    from cwk c where c.djbh = any (string_to_array(documents, ' ')) on conflict do nothing;
    insert into temp_fapiao_mx (clientid, djbh, dj_sn, spid, spbh, spmch, shpgg, dw, shpchd, xgdjbh, yikfapsl, ysl, shl,
                                hshj, hsje, shlv, dj, je, she, xzflag)
    select add_to_invoice.clientid, l.djbh, l.dj_sn, l.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, l.xgdjbh,
           l.yikfapsl, a.open, a.open,
           l.hshj, a.total, l.shlv, net_of_tax(l.hshj, l.shlv, 11), net_of_tax(a.total, l.shlv),
           a.total - net_of_tax(a.total, l.shlv), cast(a.open <> 0 as integer)
    from ywmxk l join spkfk g using (spid),
         lateral (select l.shl - l.yikfapsl as open,
                         case when l.shl = l.yikfapsl then 0
                              else l.hsje - (select coalesce(sum(d.hsje), 0) from fapiaodet d
                                             where (d.djbh, d.dj_sn) = (l.djbh, l.dj_sn)) end as total) a
    where l.djbh = any (string_to_array(documents, ' ')) on conflict do nothing;
    perform sum_invoice(clientid);
end $$;
