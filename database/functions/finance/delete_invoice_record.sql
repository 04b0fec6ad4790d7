-- Takes a registered invoice back: its documents can be invoiced again as far as it went.
create or replace function delete_invoice_record(djbh text, username text default '', fdbs text default '') returns void
language plpgsql as $$
declare
    invoice DAT_InvoiceMaster;
begin
    perform from cwk c where c.djbh in (select d.xgdjbh from DAT_InvoiceDetail d
                                        where d.djbh = delete_invoice_record.djbh) order by c.djbh for update;
    delete from DAT_InvoiceMaster m where m.djbh = delete_invoice_record.djbh returning * into invoice;
    if not found then
        perform refuse(2, format('没有发票登记 %s，请重新查询', djbh));
    end if;
    with gone as (delete from DAT_InvoiceDetail d where d.djbh = delete_invoice_record.djbh returning d.*)
    update cwk c set IssueInvoiceAmount = c.IssueInvoiceAmount - gone.je,
                     IsNo_IssueInvoice = case when c.IssueInvoiceAmount - gone.je = c.hsje then '是' else '否' end
    from gone where gone.xgdjbh = c.djbh;
    perform write_log(username, '发票登记中心', format('删除发票 %s（%s）', invoice.InvoiceNo, djbh), fdbs);
end $$;
