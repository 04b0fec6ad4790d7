-- Goods in stock aren't deleted, and are costed and owned as before: that made their stock what it is worth. A delivery
-- of them that is being posted at this moment comes first. A branch passes over what its head office sends against
-- that.
create or replace function keep_stocked_goods() returns trigger
language plpgsql set search_path = public as $$
declare
    usual constant text := setting('成本管理', '缺省成本核算方法', '加权移动');
begin
    perform lock_for_posting('', spids => array[new.spid]);
    if not has_stock(new.spid) then
        return new;
    elsif current_setting('session_replication_role') = 'replica' then
        new.beactive := case new.beactive when '是' then '是' else old.beactive end;
        new.chbjs := old.chbjs;
        new.jingd := old.jingd;
    elsif new.beactive = '清' and old.beactive <> '清' then
        perform refuse(6, goods_label(new.spid) || '还有库存，不能删除，请在“货位数量查询”里查看');
    elsif coalesce(nullif(new.chbjs, ''), usual) <> coalesce(nullif(old.chbjs, ''), usual)
      or (new.jingd = '联营') <> (old.jingd = '联营') then
        perform refuse(6, goods_label(new.spid) || '还有库存，成本核算方法和经销方式不能修改');
    end if;
    return new;
end $$;

create or replace trigger keep_stocked_goods before update on spkfk
for each row when ((new.chbjs, new.jingd) is distinct from (old.chbjs, old.jingd)
                   or new.beactive <> old.beactive and (new.beactive = '清'
                                                        or current_setting('session_replication_role') = 'replica'))
execute function keep_stocked_goods();
alter table spkfk enable always trigger keep_stocked_goods;
