-- How a message names a shop.
create or replace function shop_label(fdbs text) returns text
language sql stable as $$
    select '“' || coalesce((select nullif(f.fdmch, '') from Chain_Info_FenDian f
                            where f.fdbs = shop_label.fdbs limit 1), fdbs) || '”';
$$;
