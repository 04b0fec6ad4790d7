-- Begins a month's pay sheet at the workstation: a line for everybody on the pay master who hadn't left
-- before.
create or replace function SPZhiYuan_PaySheetCreate(clientid text, PaySheetMonth text, PaySheetName text,
                                                    StartDate text, EndDate text, Remark text default '',
                                                    fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
begin
    if PaySheetMonth !~ '^\d{4}-(0[1-9]|1[0-2])$' then
        perform refuse(1, '工资表月份填写有误，应为 2026-11 这样的年月');
    end if;
    delete from temp_ZhiYuan_PaySheetMaster m where m.clientid = SPZhiYuan_PaySheetCreate.clientid;
    delete from temp_ZhiYuan_PaySheetDetail d where d.clientid = SPZhiYuan_PaySheetCreate.clientid;
    insert into temp_ZhiYuan_PaySheetMaster (clientid, PaySheetMonth, PaySheetName, StartDate, EndDate, Remark)
    values (clientid, PaySheetMonth, PaySheetName, StartDate, EndDate, Remark);
    insert into temp_ZhiYuan_PaySheetDetail (clientid, dj_sn, zjm, ZhyID, ZhyCode, ZhyName, suoshubumen, BasePay,
                                             PostPay, Allowance, SocialInsurance, TiChengRate, Remark)
    select SPZhiYuan_PaySheetCreate.clientid, row_number() over (order by p.ZhyCode), p.zjm, p.ZhyID, p.ZhyCode,
           p.ZhyName, p.suoshubumen, p.BasePay, p.PostPay, p.Allowance, p.SocialInsurance, p.TiChengRate, p.Remark
    from DAT_ZhiYuan_Pay p
    where p.beactive = '是'
      and not exists (select from S_Info_ZhiYuan s where s.ZhyID = p.ZhyID and s.beactive = '清'
                      and to_char(s.LastModifyDateTime, 'yyyy-mm-dd') < SPZhiYuan_PaySheetCreate.StartDate);
    if not found then
        perform refuse(2, '员工工资管理里没有职员，请先提取员工资料');
    end if;
    perform SPZhiYuan_PaySheetSum(clientid);
end $$;
