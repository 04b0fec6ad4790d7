-- The batches of a goods that stand where customers take them, though they may not be sold. Null when there is none.
create or replace function barred_on_shelf(spid text) returns text
language plpgsql stable as $$
begin
    return (select string_agg(distinct format('%s（%s）', b.pihao, b.state), '、') from batches_left b
            where b.spid = barred_on_shelf.spid and b.here and b.displays and b.shl > 0 and b.state <> '合格');
end $$;
