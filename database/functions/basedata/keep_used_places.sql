-- A location that holds goods or stands in a document isn't deleted, nor given to another branch, nor are the two that the
-- program needs. The first goods that come to one wait for this, or are waited for (move_stock).
create or replace function keep_used_places() returns trigger
language plpgsql as $$
begin
    if new.beactive = '清' and exists (select from hwsp p where p.hw = new.hw and p.hwshl <> 0) then
        perform refuse(6, '此商品货位库存大于零不能删除,请去货位数量查询查看!');
    elsif new.beactive = '清' and new.hw in ('HWI00001000', 'HWI00001001') then
        perform refuse(6, old.huowname || '不允许删除!');
    elsif is_place_used(new.hw) then
        perform refuse(6, case when new.beactive = '清' then '这个货位已经有单据，不能删除!'
                               else '这个货位已经有库存或单据，分店标识不能再修改!' end);
    end if;
    return new;
end $$;

create or replace trigger keep_used_places before update of beactive, fdbs on huoweizl
for each row when (new.beactive = '清' and old.beactive <> '清' or new.fdbs <> old.fdbs) execute function keep_used_places();
