-- Locks a count sheet and refuses one that is posted already or gone; for counting, also one that is being posted.
create or replace function open_sheet(djbh text, to_count boolean default false) returns Base_PanDian_New_hz
language plpgsql as $$
declare
    sheet Base_PanDian_New_hz;
begin
    select * into sheet from Base_PanDian_New_hz h where h.djbh = open_sheet.djbh for update;
    if not found then
        perform refuse(2, format('盘点表 %s 已被删除，请重新选择盘点表', djbh));
    elsif sheet.is_zx = '是' then
        perform refuse(3, format('盘点表 %s 已经记账，请重新选择盘点表', djbh));
    elsif to_count and is_being_posted(djbh) then
        perform refuse(3, format('盘点表 %s 正在记账，不能再录入，请在“记账盘点表”里完成', djbh));
    end if;
    return sheet;
end $$;
