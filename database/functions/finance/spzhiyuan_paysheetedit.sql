-- Opens a saved pay sheet at the workstation. As long as its lines are there, no other one gets it; a workstation that
-- has died lets it go (Session holds its name).
create or replace function SPZhiYuan_PaySheetEdit(clientid text, PaySheetMonth text default '',
                                                  PaySheetName text default '', StartDate text default '',
                                                  EndDate text default '', Remark text default '',
                                                  djbh text default '', fdbs text default '',
                                                  mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform from DAT_ZhiYuan_PaySheetMaster m where m.djbh = SPZhiYuan_PaySheetEdit.djbh for update;
    if not found then
        perform refuse(2, '没有这张工资表，请重新提取');
    elsif exists (select from (select distinct d.clientid as holder from temp_ZhiYuan_PaySheetDetail d
                               where d.djbh = SPZhiYuan_PaySheetEdit.djbh) h
                  where h.holder = clientid
                     or not pg_try_advisory_xact_lock(hashtextextended('workstation ' || h.holder, 0))) then
        perform refuse(4, '此单据已经被打开,请确认后重试！');
    end if;
    delete from temp_ZhiYuan_PaySheetMaster m
    where m.clientid = SPZhiYuan_PaySheetEdit.clientid or m.djbh = SPZhiYuan_PaySheetEdit.djbh;
    delete from temp_ZhiYuan_PaySheetDetail d
    where d.clientid = SPZhiYuan_PaySheetEdit.clientid or d.djbh = SPZhiYuan_PaySheetEdit.djbh;
    insert into temp_ZhiYuan_PaySheetMaster (clientid, PaySheetMonth, PaySheetName, StartDate, EndDate, Remark, djbh)
    select SPZhiYuan_PaySheetEdit.clientid, m.PaySheetMonth, m.PaySheetName, m.StartDate, m.EndDate, m.Remark, m.djbh
    from DAT_ZhiYuan_PaySheetMaster m where m.djbh = SPZhiYuan_PaySheetEdit.djbh;
    perform copy_rows('DAT_ZhiYuan_PaySheetDetail', 'temp_ZhiYuan_PaySheetDetail', 'djbh', SPZhiYuan_PaySheetEdit.djbh,
                      jsonb_build_object('clientid', clientid));
end $$;
