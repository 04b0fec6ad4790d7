-- What is left of the boxes that once came in as one batch, wherever they lie by now.
create or replace function same_boxes(came_in_as text) returns setof batches_left
language sql stable as $$
    select b.*
    from (select p.spid, p.pici_from, p.pihao from Store_pihao_pici p where p.GuidPiCi = came_in_as
          union all
          select r.spid, r.pici_from, r.pihao from removed_batches r where r.GuidPiCi = came_in_as) asked
    join usable_batches('back', asked.spid) b on b.pici_from = asked.pici_from and b.pihao = asked.pihao
    where b.shl > 0;
$$;
