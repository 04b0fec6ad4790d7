-- Whether goods of the head office are for sale is said there, for all shops: what a branch says would hold until the
-- next change of the goods arrives, and nobody would notice.
create or replace function keep_stopped_goods() returns trigger
language plpgsql set search_path = public as $$
begin
    if is_elsewhere(new.fdbs) then
        perform refuse(6, goods_label(new.spid)
                       || '的商品状态由总部决定，请联系总部；本店有问题的批号，请用货位调拨单调到不合格品区');
    end if;
    return new;
end $$;

create or replace trigger keep_stopped_goods before update on spkfk
for each row when (new.shpzt is distinct from old.shpzt and '停售' in (new.shpzt, old.shpzt)) execute function keep_stopped_goods();
