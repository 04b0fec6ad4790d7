-- Adds up the workstation's pay sheet, with what everybody has sold in its time. Sales know people by their names: who has a
-- share in them needs one of his own.
create or replace function SPZhiYuan_PaySheetSum(clientid text, PaySheetMonth text default '', PaySheetName text default '',
                                                 StartDate text default '', EndDate text default '', Remark text default '',
                                                 djbh text default '', fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
declare
    shared text;
begin
    select string_agg(distinct e.ZhyName, '、') into shared
    from temp_ZhiYuan_PaySheetDetail e join S_Info_ZhiYuan z on z.ZhyName = e.ZhyName and z.ZhyID <> e.ZhyID and z.beactive = '是'
    where e.clientid = SPZhiYuan_PaySheetSum.clientid and e.TiChengRate <> 0;
    if shared is not null then
        perform refuse(1, format('有几位职员都叫“%s”，分不清是谁的销售额。请先在职员资料里区分姓名，或把提成比例改为 0', shared));
    end if;
    update temp_ZhiYuan_PaySheetDetail d set SaleMoney = s.sold
    from (select e.dj_sn, coalesce(sum(l.xshje), 0) as sold
          from temp_ZhiYuan_PaySheetMaster m join temp_ZhiYuan_PaySheetDetail e using (clientid)
          left join splsk l on l.ywy = e.ZhyName and l.rq between m.StartDate and m.EndDate
          where m.clientid = SPZhiYuan_PaySheetSum.clientid group by e.dj_sn) s
    where d.clientid = SPZhiYuan_PaySheetSum.clientid and d.dj_sn = s.dj_sn;
    perform sum_pay(clientid);
end $$;
