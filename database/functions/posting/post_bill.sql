-- Posts the stock and cost of a paid retail bill and moves it from pos_... to ret.... A paid bill is always posted:
-- what stock doesn't hold makes a batch negative. A bill that was posted before stays as it is.
create or replace function post_bill(lshh text) returns void
language plpgsql as $$
begin
    perform lock_bill(lshh);
    perform post_waiting_bill(lshh);
end $$;
