-- What an inspection refuses doesn't come: it has to be ordered again, as long as the inspection says so.
create or replace function follow_rejects() returns trigger
language plpgsql as $$
declare
    refused constant numeric := coalesce(new.jshshl, 0) - coalesce(old.jshshl, 0);
    ordered text;
begin
    if refused = 0 then
        return null;
    end if;
    ordered := order_of(coalesce(new.xgdjbh, old.xgdjbh), coalesce(new.xgRowGuid, old.xgRowGuid));
    if ordered <> '' then
        perform order_quoted(ordered, coalesce(new.spid, old.spid), -refused);
    else
        perform shift_quoted(new.spid, refused, '2已在途', '1未订货');
    end if;
    return null;
end $$;

create or replace trigger follow_rejects after insert or delete on jxdjmx
for each row execute function follow_rejects();
