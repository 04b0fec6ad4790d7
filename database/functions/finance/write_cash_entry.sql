-- Writes one entry of the cash journal, and the balance of its account with it. Asked twice under one number, it does
-- its work once.
create or replace function write_cash_entry(serial text, account integer, is_income boolean, amount numeric,
                                            MoneyRecordTime text, MoneyUser text, MoneyReason text default '',
                                            MoneyType text default '', MoneyToken text default '',
                                            MoneyMan text default '', MoneyRemark text default '',
                                            username text default '') returns void
language plpgsql as $$
declare
    moved constant numeric := round(amount, 2);
    balance numeric;
begin
    lock table lsz_moneytable in share row exclusive mode; -- entries are numbered without gaps
    if exists (select from lsz_moneytable m where m.MoneySerial = serial and m.MoneyAccount = account) then
        return;
    end if;
    if moved = 0 then
        perform refuse(1, '金额不能为零，请重新输入');
    end if;
    update lsz_account a set je = a.je + case when is_income then moved else -moved end
    where a.AccountIndex = account returning a.je into balance;
    if not found then
        perform refuse(2, '帐户已经删除，请重新打开财务流水帐');
    end if;
    insert into lsz_moneytable (MoneyIndex, MoneyAccount, MoneyRecordTime, MoneyCreateTime, MoneySerial, MoneyUser,
                                MoneyType, MoneyToken, MoneyReason, MoneyMan, MoneyRemark, MoneyPower, MoneyIn,
                                MoneyOut, MoneySum)
    values ((select coalesce(max(m.MoneyIndex), 1) + 1 from lsz_moneytable m), account, MoneyRecordTime,
            day_in(0), serial, MoneyUser, MoneyType, MoneyToken, MoneyReason, MoneyMan,
            MoneyRemark, username, case when is_income then moved end, case when not is_income then moved end, balance);
end $$;
