-- The invoices that documents are on, in either of the two invoice books.
create or replace function invoices_of(documents text[]) returns table (book text, djbh text, invoice text)
language sql stable as $$
    select '发票管理中心', f.djbh, f.fapiaoh from fapiaogl f where f.djbh = any (documents)
    union all
    select '发票登记中心', d.xgdjbh, m.InvoiceNo
    from DAT_InvoiceDetail d join DAT_InvoiceMaster m on m.djbh = d.djbh where d.xgdjbh = any (documents)
$$;
