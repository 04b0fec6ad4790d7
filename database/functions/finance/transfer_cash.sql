-- Moves money from one account of the cash journal to another: an entry for each, under one number.
create or replace function transfer_cash(serial text, account integer, target text, amount numeric,
                                         MoneyRecordTime text, MoneyRemark text default '',
                                         username text default '') returns void
language plpgsql as $$
declare
    source_name constant text := (select a.AccountName from lsz_account a where a.AccountIndex = account);
    other constant integer := (select a.AccountIndex from lsz_account a
                               where a.AccountName = target and a.AccountIndex <> account);
begin
    if other is null then
        perform refuse(1, '请选择调出至的帐户');
    end if;
    perform write_cash_entry(serial, account, false, amount, MoneyRecordTime, '调出-->' || target, '帐户平调',
                             MoneyRemark => MoneyRemark, username => username);
    perform write_cash_entry(serial, other, true, amount, MoneyRecordTime, source_name || '-->调入', '帐户平调',
                             MoneyRemark => MoneyRemark, username => username);
end $$;
