-- Says in the heads of documents whether an invoice has goods of them, and whether all are invoiced: what was taken
-- back before that needs no invoice, what was taken back later needs a negative one.
create or replace function mark_invoiced(documents text[]) returns void
language sql as $$
    update cwk c
    set yikaifp = case when exists (select from fapiaogl f where f.djbh = c.djbh) then '是' else '否' end,
        is_fpwc = case when exists (select from ywmxk l where l.djbh = c.djbh
                                    group by coalesce(nullif(l.chonghRowGuid, ''), l.RowGuid)
                                    having sum(l.shl - l.yikfapsl) <> 0)
                       then '否' else '是' end
    where c.djbh = any (documents)
$$;
