-- How a message names a storage location.
create or replace function place_label(hw text) returns text
language sql stable as $$
    select coalesce((select '货位“' || h.huowname || '”' from huoweizl h where h.hw = place_label.hw),
                    '货位“' || coalesce(place_label.hw, '') || '”');
$$;
