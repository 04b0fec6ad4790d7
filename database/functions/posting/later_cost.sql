-- What prices agreed since have added to the cost of an entry of the ledger.
create or replace function later_cost(plh text) returns numeric
language plpgsql stable as $$
begin
    return coalesce((select l.je from later_costs l where l.plh = later_cost.plh), 0);
end $$;
