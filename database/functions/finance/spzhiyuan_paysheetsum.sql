-- Adds up the workstation's pay sheet, with what everybody has sold in its time.
create or replace function SPZhiYuan_PaySheetSum(clientid text, PaySheetMonth text default '', PaySheetName text default '',
                                                 StartDate text default '', EndDate text default '', Remark text default '',
                                                 djbh text default '', fdbs text default '', mkbh text default 'A') returns void
language sql as $$
    update temp_ZhiYuan_PaySheetDetail d set SaleMoney = s.sold
    from (select e.dj_sn, coalesce(sum(l.xshje), 0) as sold
          from temp_ZhiYuan_PaySheetMaster m join temp_ZhiYuan_PaySheetDetail e using (clientid)
          left join splsk l on l.ywy = e.ZhyName and l.rq between m.StartDate and m.EndDate
          where m.clientid = SPZhiYuan_PaySheetSum.clientid group by e.dj_sn) s
    where d.clientid = SPZhiYuan_PaySheetSum.clientid and d.dj_sn = s.dj_sn;
    select sum_pay(clientid)
$$;
