-- Whether a till may sell a goods: 合格, or why not.
create or replace function till_state(spid text) returns text
language plpgsql stable as $$
begin
    if is_stopped(spid) then
        return '停售';
    elsif exists (select from usable_batches('till', till_state.spid) b where b.shl > 0) then
        return '合格';
    end if;
    return coalesce('没有可以销售的批号：' || (select string_agg(distinct b.state, '、') from till_batches(spid) b
                                               where b.state <> '合格'), '合格');
end $$;
