-- Gives goods to the price officer whose band their margin lies in, and tells how many have got another one.
create or replace function base_mllgxwjy() returns integer
language plpgsql as $$
declare
    given integer;
begin
    if not exists (select from Base_Info_wjy o where o.beactive = '是') then
        perform refuse(1, '还没有物价员，请先在“物价员管理”里填写谁管哪一段毛利率');
    end if;
    update spkfk g set wjy = o.wjy
    from Base_Info_wjy o
    where g.beactive = '是' and o.beactive = '是' and g.lshj > 0 and g.wjy is distinct from o.wjy
      and (g.lshj - g.hshjj) / g.lshj * 100 >= o.from_mll and (g.lshj - g.hshjj) / g.lshj * 100 < o.to_mll;
    get diagnostics given = row_count;
    return given;
end $$;
