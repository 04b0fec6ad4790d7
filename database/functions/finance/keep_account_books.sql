-- Documents and tills post to these by themselves: cash, cards, points, debts, stock. They stay, under their codes.
create or replace function keep_account_books() returns trigger
language plpgsql as $$
begin
    if old.kind <> '' then
        perform refuse(1, '系统记账要用这个账簿，不能删除，也不能修改编号');
    elsif old.bqye <> 0 and coalesce(new.beactive, '清') = '清' then
        perform refuse(1, '账簿还有余额，不能删除');
    end if;
    return case when tg_op = 'DELETE' then old else new end;
end $$;

create or replace trigger keep_account_books before delete on zhbuzl for each row execute function keep_account_books();
create or replace trigger keep_account_codes before update of jsfsbh, beactive on zhbuzl
for each row when ((old.jsfsbh, old.beactive) is distinct from (new.jsfsbh, new.beactive))
    execute function keep_account_books();

-- Who pays with the stock changes its value. Tills take cards and points, but nobody pays in advance with them.
create or replace function keep_money_in_its_books() returns trigger
language plpgsql as $$
begin
    if not holds_money(new) and (new.isno_yfk = '是' or new.kind in ('receivable', 'stock', 'payable', 'cost')) then
        perform refuse(1, format('“%s”不是资金账簿，不能用来收付款', new.jsfsmch));
    end if;
    return new;
end $$;

create or replace trigger keep_money_in_its_books before insert or update of iskzf, isno_yfk on zhbuzl
for each row when ('是' in (new.iskzf, new.isno_yfk)) execute function keep_money_in_its_books();

-- Every bill of a till begins with cash.
create or replace function keep_cash_open() returns trigger
language plpgsql as $$
begin
    perform refuse(1, format('收款台每一单都要用“%s”，%s', new.jsfsmch,
                             case when new.iskzf is distinct from '是' then '“可收付款”必须是“是”'
                                  when new.isnode is distinct from '是' then '“是否末级”必须是“是”'
                                  else '“移动支付”必须是“否”' end));
    return null;
end $$;

create or replace trigger keep_cash_open before update of iskzf, isnode, IsNo_MobilePay on zhbuzl
for each row when (new.kind = 'cash' and ((new.iskzf, new.isnode) is distinct from ('是', '是')
                                          or new.IsNo_MobilePay = '是')) execute function keep_cash_open();
