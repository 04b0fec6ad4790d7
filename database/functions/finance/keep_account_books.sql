-- Documents and tills post to these by themselves: cash, cards, points, debts, stock. They stay, under their codes.
create or replace function keep_account_books() returns trigger
language plpgsql as $$
begin
    if old.jsfsbh in ('113', '135', '203', '511')
       or old.jsfsid in ('DJS00000001', 'DJS00000100', 'DJS00000103', 'DJS00000109', 'DJS00000110') then
        perform refuse(1, '系统记账要用这个账簿，不能删除，也不能修改编号');
    end if;
    return case when tg_op = 'DELETE' then old else new end;
end $$;

create or replace trigger keep_account_books before delete on zhbuzl for each row execute function keep_account_books();
create or replace trigger keep_account_codes before update of jsfsbh, beactive on zhbuzl
for each row when ((old.jsfsbh, old.beactive) is distinct from (new.jsfsbh, new.beactive)) execute function keep_account_books();
