-- Works out the workstation's pay sheet, with what everybody has sold in its time. Older sales know people by name
-- only.
create or replace function SPZhiYuan_PaySheetSum(clientid text, PaySheetMonth text default '',
                                                 PaySheetName text default '', StartDate text default '',
                                                 EndDate text default '', Remark text default '',
                                                 djbh text default '', fdbs text default '',
                                                 mkbh text default 'A') returns void
language plpgsql as $$
declare
    sheet temp_ZhiYuan_PaySheetMaster;
    sales jsonb;
    unclear record;
begin
    select * into sheet from temp_ZhiYuan_PaySheetMaster m where m.clientid = SPZhiYuan_PaySheetSum.clientid;
    if picked_day(sheet.StartDate) > picked_day(sheet.EndDate) then
        perform refuse(1, '工资计算开始日期不能晚于结束日期');
    end if;
    select jsonb_object_agg(s.seller, s.sold) into sales
    from (select coalesce(nullif(l.ywyid, ''), nullif(who_is(l.ywy, ''), ''), '?' || l.ywy) as seller,
                 sum(l.xshje) as sold
          from splsk l where l.rq between sheet.StartDate and sheet.EndDate and l.xshje <> 0 group by 1) s;
    select e.ZhyName as name, sales ->> ('?' || e.ZhyName) as sold into unclear
    from temp_ZhiYuan_PaySheetDetail e
    where e.clientid = SPZhiYuan_PaySheetSum.clientid and e.TiChengRate <> 0 and sales ? ('?' || e.ZhyName) limit 1;
    if found then
        perform refuse(1, format('有几位职员都叫“%s”，其中 %s 元销售额分不清是谁的。请把他们的提成比例改为 0，提成填在“其他应发”里', unclear.name, unclear.sold));
    end if;
    update temp_ZhiYuan_PaySheetDetail d set SaleMoney = coalesce((sales ->> d.ZhyID)::numeric, 0) -- see sum_pay
    where d.clientid = SPZhiYuan_PaySheetSum.clientid;
end $$;
