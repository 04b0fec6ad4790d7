-- A customer pays in cash what he owes for a bill. False when it isn't that any more: somebody else was first.
create or replace function clear_debt(lshh text, qianzhje numeric, username text) returns boolean
language plpgsql as $$
begin
    update qianzhz q set qianzhje = 0
    where (q.lshh, q.qianzhje) = (clear_debt.lshh, clear_debt.qianzhje) and q.qianzhje <> 0;
    if found then
        perform take_cash(lshh, clear_debt.qianzhje, '零售清欠账', username);
    end if;
    return found;
end $$;
