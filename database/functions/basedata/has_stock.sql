-- Whether any location holds these goods, or paid bills still wait to take some.
create or replace function has_stock(spid text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from hwsp p where p.spid = has_stock.spid and p.hwshl <> 0)
      or exists (select from pos_mxls l where l.spid = has_stock.spid);
end $$;
