-- A day that was picked in a window, as yyyy-mm-dd.
create or replace function picked_day(jzrq text) returns text
language plpgsql stable as $$
begin
    return to_char(jzrq::date, 'yyyy-mm-dd');
exception when others then
    perform refuse(1, format('日期“%s”不正确，请重新选择', jzrq));
    return null;
end $$;
