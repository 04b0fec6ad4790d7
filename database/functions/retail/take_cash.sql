-- Cash that comes without a bill, or goes back: into the drawer of the till where she was last at work today, as the
-- money that she took there or the beginning of her shift says. Where slips are written there is none.
create or replace function take_cash(djbh text, money numeric, zhy text, username text) returns void
language plpgsql as $$
declare
    today constant text := day_in(0);
    cashier constant text := nullif(who_is(username, ''), ''); -- whatever she was called when her shift began
    place record;
begin
    if coalesce(money, 0) = 0 then
        return;
    end if;
    select p.till, p.staff into place from (
        select substr(s.djbh, 4, 3) as till, s.shkyid as staff, s.taking, s.djbh like 'LHJ%' as is_station
        from retskyls s where (s.shkyid = cashier or s.shky = username) and (s.biaoshi = '' or s.lgrq = today)
        union all
        select t.sktid, t.shkyid, t.taking, false from takings t
        where t.rq = today and (t.shkyid = cashier or t.shky = username) and t.sktid <> '') p
    order by p.is_station, p.taking desc limit 1;
    insert into drawer_cash (djbh, zhy, rq, ontime, sktid, shkyid, shky, sshje, taking)
    values (djbh, zhy, today, to_char(clock_timestamp(), 'hh24:mi:ss'), coalesce(place.till, ''),
            coalesce(place.staff, ''), username, money, next_taking());
    perform move_money('cash', djbh, greatest(money, 0), greatest(-money, 0), zhy => zhy, ywy => username);
end $$;
