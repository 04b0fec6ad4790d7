-- Stores the workstation's pay sheet, under its number or a new one. It stays open there. Nobody is paid
-- twice for a month, nor for a sale.
create or replace function SPZhiYuan_PaySheetSave(clientid text, PaySheetMonth text, PaySheetName text, StartDate text,
                                                  EndDate text, Remark text default '', djbh text default '',
                                                  fdbs text default '', mkbh text default 'A', out djbh_new text)
language plpgsql as $$
declare
    paid record;
begin
    if not exists (select from temp_ZhiYuan_PaySheetDetail d where d.clientid = SPZhiYuan_PaySheetSave.clientid) then
        perform refuse(1, '工资表里没有职员，请先生成或提取工资表');
    end if;
    perform SPZhiYuan_PaySheetSum(clientid); -- its days may have changed since
    perform from temp_ZhiYuan_PaySheetMaster m where m.clientid = SPZhiYuan_PaySheetSave.clientid for update;
    -- The lines know whether it has been stored, the head may come from a window that was open before.
    select coalesce(nullif(max(d.djbh), ''), next_number('GZB')) into djbh_new
    from temp_ZhiYuan_PaySheetDetail d where d.clientid = SPZhiYuan_PaySheetSave.clientid;
    lock table DAT_ZhiYuan_PaySheetMaster in share row exclusive mode;
    select m.djbh, m.PaySheetMonth, l.ZhyName, m.EndDate, m.PaySheetMonth = h.PaySheetMonth as is_month into paid
    from temp_ZhiYuan_PaySheetMaster h join temp_ZhiYuan_PaySheetDetail d using (clientid)
    join DAT_ZhiYuan_PaySheetDetail l using (ZhyID) join DAT_ZhiYuan_PaySheetMaster m on m.djbh = l.djbh
    where h.clientid = SPZhiYuan_PaySheetSave.clientid and m.djbh <> djbh_new
      and (m.PaySheetMonth = h.PaySheetMonth
           or d.TiCheng <> 0 and l.TiCheng <> 0 and m.StartDate <= h.EndDate and h.StartDate <= m.EndDate)
    order by is_month desc, l.dj_sn limit 1;
    if found and not paid.is_month then
        perform refuse(1, format('%s 的销售提成在工资表 %s 里已经算到 %s，请修改工资计算日期，不要重复计算', paid.ZhyName, paid.djbh, paid.EndDate));
    elsif found then
        perform refuse(1, format('%s %s 的工资已在工资表 %s 里，要修改请提取那张工资表', paid.ZhyName, paid.PaySheetMonth, paid.djbh));
    end if;
    update temp_ZhiYuan_PaySheetMaster m
    set djbh = djbh_new, PaySheetName = SPZhiYuan_PaySheetSave.PaySheetName, Remark = SPZhiYuan_PaySheetSave.Remark
    where m.clientid = SPZhiYuan_PaySheetSave.clientid;
    update temp_ZhiYuan_PaySheetDetail d set djbh = djbh_new where d.clientid = SPZhiYuan_PaySheetSave.clientid;
    delete from DAT_ZhiYuan_PaySheetMaster m where m.djbh = djbh_new;
    delete from DAT_ZhiYuan_PaySheetDetail d where d.djbh = djbh_new;
    perform copy_rows('temp_ZhiYuan_PaySheetMaster', 'DAT_ZhiYuan_PaySheetMaster', 'clientid', clientid);
    perform copy_rows('temp_ZhiYuan_PaySheetDetail', 'DAT_ZhiYuan_PaySheetDetail', 'clientid', clientid);
end $$;
