-- The lines of the invoice that a workstation makes, as they are printed: what only corrects a price has no pieces,
-- since they came with another document.
create or replace function printed_invoice(clientid text) returns setof temp_fapiao_mx
language sql stable as $$
    select (case when (rule_of(l.djbh)).movement = 'price' then jsonb_populate_record(l, '{"shl": null}') else l end).*
    from temp_fapiao_mx l where l.clientid = printed_invoice.clientid and l.xzflag = 1 order by l.djbh, l.dj_sn;
$$;
