-- A shop joins: it is told of the deliveries and requests that nobody has told it of.
create or replace function tell_open_documents() returns void
language sql as $$
    select tell_shop(u.djbh) from untold() u where is_elsewhere(u.fdbs) order by u.djbh;
$$;
