-- What packs are opened into isn't opened itself: stock would come from nothing.
create or replace function keep_split_packs() returns trigger
language plpgsql as $$
begin
    if exists (select from chlspdymx c where c.chlsp_spid = new.zhhsp_spid) then
        perform refuse(6, '此商品是拆零商品,不能再拆零!');
    elsif exists (select from chlspdymx c where c.zhhsp_spid = new.chlsp_spid) then
        perform refuse(6, goods_label(new.chlsp_spid) || '是整盒商品，已经对应了零散商品，不能再作零散商品');
    end if;
    return new;
end $$;

create or replace trigger keep_split_packs before insert or update of zhhsp_spid, chlsp_spid on chlspdymx for each row
execute function keep_split_packs();
