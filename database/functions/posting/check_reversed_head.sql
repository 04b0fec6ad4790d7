-- Refuses a reversal that isn't the shop's own matter, or whose partner isn't the one of the document that it takes
-- back: another one's stock or account would change.
create or replace function check_reversed_head(djbh text, head jsonb) returns void
language plpgsql stable as $$
declare
    posted cwk;
begin
    select * into posted from cwk c where c.djbh = check_reversed_head.djbh;
    if posted.fdbs <> '' and head ->> 'fdbs' <> '' and posted.fdbs <> head ->> 'fdbs' then
        perform refuse(6, format('单据 %s 是另一家门店的，只能由它冲红', djbh));
    end if;
    if posted.dwbh <> '' and posted.dwbh is distinct from head ->> 'dwbh' then
        perform refuse(1, format('单据 %s 是“%s”的，冲红时不能更改单位，请重新选择冲红单据', djbh,
                                 (select d.dwmch from mchk d where d.dwbh = posted.dwbh)));
    end if;
end $$;
