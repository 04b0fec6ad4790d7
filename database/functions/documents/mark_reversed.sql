-- Marks the lines that a reversal has taken back, in both directions, and says in the head what is left of the
-- document.
create or replace function mark_reversed(djbh text, chonghdjbh text) returns void
language plpgsql as $$
begin
    update ywmxk a set is_chonghong = '是'
    from ywmxk b
    where b.chonghdjbh = mark_reversed.chonghdjbh and a.djbh = b.djbh and a.RowGuid in (b.RowGuid, b.chonghRowGuid);
    update cwk c set is_chonghong = '是', hsje = s.hsje, je = s.je, she = s.she, ml = s.ml, chbje = s.chbje,
        lshe = s.lshje,
                     dj_chonghong = case when s.is_open then '否' else '是' end,
                     IsNo_IssueInvoice = case when s.hsje = c.IssueInvoiceAmount then '是' else '否' end
    from (select sum(l.hsje) as hsje, sum(l.je) as je, sum(l.she) as she, sum(l.ml) as ml, sum(l.chbje) as chbje,
                 sum(l.lshje) as lshje, bool_or(l.is_chonghong <> '是') as is_open
          from ywmxk l where l.djbh = mark_reversed.djbh) s
    where c.djbh = mark_reversed.djbh;
    perform mark_invoiced(array[djbh]);
end $$;
