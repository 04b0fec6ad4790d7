-- Adds documents to the invoice that the workstation makes, with what isn't invoiced yet of their lines. Those that it
-- has already stay as they were typed.
create or replace function add_to_invoice(clientid text, documents text) returns void
language plpgsql as $$
begin
    insert into temp_fapiao_hz (clientid, djbh, yuankpze, ywy, bm, dwbh)
    select add_to_invoice.clientid, c.djbh, c.hsje, c.ywy, c.bm, c.dwbh
    from cwk c where c.djbh = any (string_to_array(documents, ' ')) on conflict do nothing;
    insert into temp_fapiao_mx (clientid, djbh, dj_sn, spid, spbh, spmch, shpgg, dw, shpchd, xgdjbh, yikfapsl, ysl, shl, hshj, hsje, shlv,
                                dj, je, she)
    select add_to_invoice.clientid, l.djbh, l.dj_sn, l.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, l.xgdjbh, l.yikfapsl, a.open, a.open,
           l.hshj, a.total, l.shlv, net_of_tax(l.hshj, l.shlv, 11), a.net, a.total - a.net
    from ywmxk l join spkfk g using (spid),
         lateral (select l.shl - l.yikfapsl as open, round((l.shl - l.yikfapsl) * l.hshj, 2) as total,
                         net_of_tax(round((l.shl - l.yikfapsl) * l.hshj, 2), l.shlv) as net) a
    where l.djbh = any (string_to_array(documents, ' ')) on conflict do nothing;
    perform sum_invoice(clientid);
end $$;
