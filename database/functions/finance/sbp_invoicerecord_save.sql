-- Records an invoice over the documents that the workstation has collected.
create or replace function SBP_InvoiceRecord_Save(clientid text, djbs text, fdbs text, mkbh text, dwbh text,
                                                  InvoiceNo text, Remark text, username text, out djbh_new text)
language plpgsql as $$
declare
    line record;
    total numeric;
    sale text;
    purchase text;
begin
    if coalesce(InvoiceNo, '') = '' then
        perform refuse(1, '发票号不能为空，请重新填写');
    end if;
    select sum(r.NoIssueInvoiceAmount) into total from temp_Invoice_Records r
    where r.clientid = SBP_InvoiceRecord_Save.clientid;
    if total is null then
        select m.djbh into djbh_new from DAT_InvoiceMaster m
        where m.clientid = SBP_InvoiceRecord_Save.clientid and m.InvoiceNo = SBP_InvoiceRecord_Save.InvoiceNo
        order by m.djbh desc limit 1;
        if not found then
            perform refuse(1, '没有准备开发票的单据，请先添加单据');
        end if;
        return;
    end if;
    select min(r.djbh) filter (where (rule_of(r.djbh)).owed = 'yshye'),
           min(r.djbh) filter (where (rule_of(r.djbh)).owed = 'yfye') into sale, purchase
    from temp_Invoice_Records r where r.clientid = SBP_InvoiceRecord_Save.clientid;
    if sale <> '' and purchase <> '' then
        perform refuse(1, format('%s 是销售单据，%s 是采购单据，不能开在一张发票里，请删除其中一种后再保存', sale, purchase));
    end if;
    lock table DAT_InvoiceMaster in share row exclusive mode; -- two who type the same number
    if exists (select from DAT_InvoiceMaster m join DAT_InvoiceDetail d using (djbh)
               join temp_Invoice_Records r on (rule_of(r.djbh)).owed = (rule_of(d.xgdjbh)).owed
               where m.InvoiceNo = SBP_InvoiceRecord_Save.InvoiceNo
                 and r.clientid = SBP_InvoiceRecord_Save.clientid) then
        perform refuse(3, '发票号重复，请重新填写');
    end if;
    djbh_new := next_number(coalesce(nullif(djbs, ''), 'FPH'));
    for line in select r.djbh, r.dwbh, r.NoIssueInvoiceAmount as amount from temp_Invoice_Records r
                where r.clientid = SBP_InvoiceRecord_Save.clientid order by r.djbh loop
        if line.dwbh <> dwbh then
            perform refuse(1, format('单据 %s 不属于所选单位，请删除后再保存', line.djbh));
        elsif line.amount = 0 then
            perform refuse(1, format('单据 %s 的开票金额是 0，请填写金额或删除这张单据', line.djbh));
        end if;
        update cwk c set IssueInvoiceAmount = c.IssueInvoiceAmount + line.amount,
                         IsNo_IssueInvoice = case when c.IssueInvoiceAmount + line.amount = c.hsje then '是' else '否' end
        where c.djbh = line.djbh and line.amount * (c.hsje - c.IssueInvoiceAmount) > 0
          -- negative when goods were taken back after their invoice
          and abs(line.amount) <= abs(c.hsje - c.IssueInvoiceAmount);
        if not found then
            perform refuse(3, format('单据 %s 的未开票金额不足 %s 元，请重新添加', line.djbh, as_money(line.amount)));
        end if;
        insert into DAT_InvoiceDetail (djbh, xgdjbh, je) values (djbh_new, line.djbh, line.amount);
    end loop;
    insert into DAT_InvoiceMaster (djbh, clientid, dwbh, InvoiceNo, je, Remark, username, fdbs)
    values (djbh_new, clientid, dwbh, InvoiceNo, total, Remark, username, fdbs);
    delete from temp_Invoice_Records r where r.clientid = SBP_InvoiceRecord_Save.clientid;
end $$;
