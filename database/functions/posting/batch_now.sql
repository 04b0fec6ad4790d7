-- The batch under which so many pieces lie now that once came in as another one: itself while it has them, else the one
-- of the same receipt with the most. Null when there is none left.
create or replace function batch_now(came_in_as text, quantity numeric, out GuidPiCi text, out hw text)
language sql stable as $$
    select b.GuidPiCi, b.hw from same_boxes(came_in_as) b
    order by b.shl >= quantity desc, b.GuidPiCi = came_in_as desc, b.shl desc, b.GuidPiCi limit 1;
$$;
