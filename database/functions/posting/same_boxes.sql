-- What is left of the boxes that once came in as one batch, wherever they lie by now.
create or replace function same_boxes(came_in_as text) returns setof batches_left
language sql stable as $$
    select b.*
    from known_batches asked
    join usable_batches('back', asked.spid) b on b.pici_from = asked.pici_from and b.pihao = asked.pihao
    where asked.GuidPiCi = came_in_as and b.shl > 0;
$$;
