-- Bills on credit: the book 欠款 follows what customers still owe, however a bill is written, paid or removed.
create or replace function book_credit() returns trigger
language plpgsql as $$
declare
    change constant numeric := case when tg_op = 'DELETE' then 0 else coalesce(new.qianzhje, 0) end
                             - case when tg_op = 'INSERT' then 0 else coalesce(old.qianzhje, 0) end;
begin
    if tg_op <> 'DELETE' and new.qianzhje < 0 then
        perform refuse(1, format('欠账金额 %s 不能小于零，请重新填写', new.qianzhje));
    end if;
    perform move_money('credit', case when tg_op = 'DELETE' then old.lshh else new.lshh end,
                       greatest(change, 0), greatest(-change, 0), zhy => '零售欠款');
    return null;
end $$;

drop trigger if exists book_credit on qianzhz;
create trigger book_credit after insert or update or delete on qianzhz
for each row execute function book_credit();
