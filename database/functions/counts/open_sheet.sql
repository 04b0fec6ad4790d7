-- Locks a count sheet and refuses one that is posted already or gone.
create or replace function open_sheet(djbh text) returns Base_PanDian_New_hz
language plpgsql as $$
declare
    sheet Base_PanDian_New_hz;
begin
    select * into sheet from Base_PanDian_New_hz h where h.djbh = open_sheet.djbh for update;
    if not found then
        perform refuse(2, format('盘点表 %s 已被删除，请重新选择盘点表', djbh));
    elsif sheet.is_zx = '是' then
        perform refuse(3, format('盘点表 %s 已经记账，请重新选择盘点表', djbh));
    end if;
    return sheet;
end $$;
