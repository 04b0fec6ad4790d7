-- Refuses goods, places and a partner that have been deleted or switched off. Asked when all is locked: they were there
-- when somebody chose them.
create or replace function refuse_unusable(goods text[], places text[] default '{}',
                                           partner text default '') returns void
language plpgsql stable as $$
declare
    gone text;
begin
    select string_agg(distinct goods_label(g), '、') into gone from unnest(goods) g where g <> ''
      and not exists (select from usable_goods u where u.spid = g);
    if gone is not null then
        perform refuse(6, gone || '已停用，不能发生业务，请联系质管部');
    end if;
    select p into gone from unnest(places) p where p <> ''
      and not exists (select from usable_places u where u.hw = p) limit 1;
    if found then
        perform refuse(6, place_label(gone) || '已停用，请重新选择货位');
    end if;
    if partner <> '' and not exists (select from usable_partners u where u.dwbh = partner) then
        perform refuse(6, format('单位“%s”已停用，请重新选择单位',
                                 coalesce((select d.dwmch from mchk d where d.dwbh = partner), partner)));
    end if;
end $$;
