-- Adds up the workstation's pay sheet.
create or replace function SPZhiYuan_PaySheetSum(clientid text, PaySheetMonth text default '', PaySheetName text default '',
                                                 StartDate text default '', EndDate text default '', Remark text default '',
                                                 djbh text default '', fdbs text default '', mkbh text default 'A') returns void
language sql as $$ select sum_pay(clientid) $$;
