-- The number of the next receipt, whichever till prints it. There are no gaps: who draws it holds the count until the
-- sale is booked, and a sale that isn't leaves it to the next one. All that the sale touches is locked before.
create or replace function next_receipt(till text) returns text
language plpgsql as $$
declare
    serial bigint;
begin
    update receipt_count c set last = c.last + 1 returning c.last into serial;
    return written_number(till, serial);
end $$;
