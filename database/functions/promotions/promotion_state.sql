-- What becomes of all its goods: a bundle (4) is sold when each of them may be, others when one may.
create or replace function promotion_state(
    number text, moment text default day_in(0) || to_char(localtimestamp, 'hh24:mi:ss')) returns text
language plpgsql stable as $$
begin
    return coalesce((
        select l.state from (select m.youxj, offer_state(m, moment) as state from cuxfamx m where m.cxfabh = number) l
        order by array_position('{已结束,未开始,进行中}', l.state) * case l.youxj when 4 then 1 else -1 end limit 1), '已结束');
end $$;
