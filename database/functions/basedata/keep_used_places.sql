-- A location that holds goods isn't deleted, nor are the ones that the program needs for loose and for rejected goods,
-- which stay what they are; one that has ever been used isn't given to another branch. Who posts goods holds them in
-- spkfjc, and asks for a location where they have never been (move_stock).
create or replace function keep_used_places() returns trigger
language plpgsql as $$
declare
    isNeeded constant boolean := old.hw in (place_of('拆零区'), place_of('不合格品区'));
begin
    if new.beactive <> '清' then
        if new.hwlx is distinct from old.hwlx and isNeeded then
            perform refuse(6, format('%s的库区类别不能修改!', old.huowname));
        elsif new.fdbs <> old.fdbs and is_place_used(new.hw) then
            perform refuse(6, '这个货位已经有库存或单据，分店标识不能再修改!');
        end if;
        return new;
    end if;
    perform from spkfjc f where f.spid in (select p.spid from hwsp p where p.hw = new.hw) order by f.spid collate "C"
    for update;
    delete from hwsp p where p.hw = new.hw and p.hwshl = 0;
    if exists (select from hwsp p where p.hw = new.hw) then
        perform refuse(6, '此商品货位库存大于零不能删除,请在“货位数量查询”里查看!');
    elsif isNeeded then
        perform refuse(6, old.huowname || '不允许删除!');
    end if;
    return new;
end $$;

create or replace trigger keep_used_places before update of beactive, fdbs, hwlx on huoweizl
for each row when (new.beactive = '清' and old.beactive <> '清' or new.fdbs <> old.fdbs
                   or new.hwlx is distinct from old.hwlx) execute function keep_used_places();
