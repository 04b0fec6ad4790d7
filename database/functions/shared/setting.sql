-- What the shop has set under this name, else the fallback. A setting left empty counts as not set.
create or replace function setting(section text, name text, fallback text default '') returns text
language plpgsql stable parallel safe as $$
declare
    value text;
begin
    select nullif(trim(g.shurz), '') into value from gsetup g where (g.shezdm, g.shezmc) = (section, name);
    if value is null then
        select nullif(trim(c.ChildItemInputValue), '') into value from S_ConfigList c
        where (c.RootItemName, c.ChildItemName) = (section, name);
    end if;
    return coalesce(value, fallback);
end $$;
