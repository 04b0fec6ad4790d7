-- Keeps what a window reports to the operation log, as it comes.
create or replace function SPsys_Logs(OperationDate text, OperationTime text, UserName text, RunModuleName text,
                                      UserOperation text, ComputerName text, IPAddress text, fdbs text,
                                      mkbh text default 'A') returns void
language sql as $$
    insert into S_Logs (OperationDate, OperationTime, UserName, RunModuleName, UserOperation, ComputerName, IPAddress,
                        fdbs, mkbh)
    values (OperationDate, OperationTime, UserName, RunModuleName, UserOperation, ComputerName, IPAddress, fdbs, mkbh);
$$;
