-- While the transaction commits: locks the account books that it moved, in their order, gives its journal rows
-- serials and balances, and keeps the new balances in the books. The first row does it for all.
create or replace function number_journal() returns trigger
language plpgsql as $$
declare
    entry record;
    balance numeric;
begin
    if (select j.plh from zhbuzhye j where j.RowID = new.RowID) is not null then
        return null;
    end if;
    for entry in select j.RowID, j.jsfsid, j.zengjje, j.jiansje from zhbuzhye j
                 where j.RowID >= new.RowID and j.plh is null order by j.jsfsid collate "C", j.RowID loop
        update zhbuzl z set bqye = coalesce(z.bqye, 0) + entry.zengjje - entry.jiansje
        where z.jsfsid = entry.jsfsid returning z.bqye into balance;
        update zhbuzhye j set plh = ledger_number(), jcje = balance where j.RowID = entry.RowID;
    end loop;
    return null;
end $$;

drop trigger if exists number_journal on zhbuzhye;
create constraint trigger number_journal after insert on zhbuzhye
deferrable initially deferred for each row when (new.plh is null) execute function number_journal();
