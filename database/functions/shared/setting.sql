-- What the shop has set under this name, else the fallback. A setting left empty counts as not set.
create or replace function setting(section text, name text, fallback text default '') returns text
language plpgsql stable parallel safe as $$
begin
    return (select coalesce(
        (select nullif(trim(g.shurz), '') from gsetup g where (g.shezdm, g.shezmc) = (section, name)),
        (select nullif(trim(c.ChildItemInputValue), '') from S_ConfigList c
         where (c.RootItemName, c.ChildItemName) = (section, name)),
        fallback));
end $$;
