-- Whether a till may sell a goods: 合格, or why not. What the books don't have may be sold, too: a shop may go below
-- zero.
create or replace function till_state(spid text) returns text
language plpgsql stable as $$
begin
    if is_stopped(spid) then
        return '停售';
    elsif exists (select from usable_batches('till', till_state.spid) b where b.shl > 0) then
        return '合格';
    elsif coalesce((select f.kcshl from spkfjc f where f.spid = till_state.spid), 0)
          <= (select coalesce(sum(m.shl), 0) from pos_mxls m where m.spid = till_state.spid)
       or units_in_packs(spid) > 0 then
        return '合格';
    end if;
    return concat('没有可以销售的批号：', (
        select string_agg(distinct b.state, '、') from batches_left b
        where b.spid = till_state.spid and b.here and b.shl > 0));
end $$;
