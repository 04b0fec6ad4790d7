-- Notes in the operation log what somebody did just now.
create or replace function write_log(username text, module text, operation text, fdbs text default '') returns void
language sql as $$
    insert into S_Logs (OperationDate, OperationTime, UserName, RunModuleName, UserOperation, fdbs, mkbh)
    values (day_in(0), to_char(clock_timestamp(), 'hh24:mi:ss'),
            username, module, operation, fdbs, 'A');
    select pg_notify('changed', 'logged'); -- tell_change
$$;
