-- Cash that comes without a bill, or goes back: into the drawer of the till where she was last at work today. Where
-- slips are written there is none.
create or replace function take_cash(djbh text, money numeric, zhy text, username text) returns void
language plpgsql as $$
declare
    today constant text := to_char(clock_timestamp(), 'yyyy-mm-dd');
    shift retskyls;
begin
    if coalesce(money, 0) = 0 then
        return;
    end if;
    select * into shift from retskyls s where s.shky = username and (s.biaoshi = '' or s.lgrq = today)
    order by s.djbh like 'LHJ%', s.shgshj desc limit 1;
    insert into drawer_cash (djbh, zhy, rq, ontime, sktid, shkyid, shky, sshje)
    values (djbh, zhy, today, to_char(clock_timestamp(), 'hh24:mi:ss'), coalesce(substr(shift.djbh, 4, 3), ''),
            coalesce(shift.shkyid, ''), username, money);
    perform move_money('cash', djbh, greatest(money, 0), greatest(-money, 0), zhy => zhy, ywy => username);
end $$;
