-- The batch under which so many pieces lie now that once came in as another one: itself while it has them, else the one
-- of the same receipt with the most. Null when there is none left.
create or replace function batch_now(came_in_as text, quantity numeric, out GuidPiCi text, out hw text)
language sql stable as $$
    select b.GuidPiCi, b.hw
    from Store_pihao_pici asked
    join usable_batches('back', asked.spid) b on b.pici_from = asked.pici_from and b.pihao = asked.pihao
    where asked.GuidPiCi = came_in_as and b.shl > 0
    order by b.shl >= quantity desc, b.GuidPiCi = came_in_as desc, b.shl desc, b.GuidPiCi limit 1;
$$;
