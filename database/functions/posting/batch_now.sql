-- The batch under which so many pieces lie now that once came in as another one: those in a kind of place that is ready for
-- them, else itself while it has them, else the one of the same receipt with the most. Null when there is none left.
create or replace function batch_now(came_in_as text, quantity numeric, ready text default '', out GuidPiCi text,
                                     out hw text)
language sql stable as $$
    select b.GuidPiCi, b.hw from same_boxes(came_in_as) b join places h on h.hw = b.hw
    order by h.hwlx = nullif(ready, '') desc, b.shl >= quantity desc, b.GuidPiCi = came_in_as desc, b.shl desc,
             b.GuidPiCi limit 1;
$$;
drop function if exists batch_now(text, numeric); -- knew no such places
