-- The sender of a delivery wants lines of it back. Refuses when somebody here has received them.
create or replace function give_back(djbh text, lines text[]) returns void
language plpgsql as $$
declare
    later text;
begin
    perform lock_document(djbh);
    select max(later_document(give_back.djbh, l)) into later from unnest(lines) l;
    if later is not null then
        perform refuse(3, format('%s已用单据 %s 收货，不能冲红。货要回来时，请它做退仓或配送', shop_label(own_branch()), later));
    end if;
    perform hold_back(djbh, lines);
end $$;
