-- Goods in stock aren't deleted, nor those of which a delivery is being posted at this moment.
create or replace function keep_stocked_goods() returns trigger
language plpgsql as $$
begin
    perform lock_for_posting('', spids => array[new.spid]);
    if exists (select from spkfjc f where f.spid = new.spid and f.kcshl <> 0) then
        perform refuse(6, goods_label(new.spid) || '还有库存，不能删除，请去库存管理中心里查看');
    end if;
    return new;
end $$;

create or replace trigger keep_stocked_goods before update of beactive on spkfk
for each row when (new.beactive = '清' and old.beactive <> '清') execute function keep_stocked_goods();
