-- Goods that were sold out of a batch can come back after somebody has deleted it.
create or replace function keep_removed_batch() returns trigger
language plpgsql as $$
begin
    old.shl := 0;
    insert into removed_batches select old.*;
    return null;
end $$;

create or replace trigger keep_removed_batch after delete on Store_pihao_pici
    for each row execute function keep_removed_batch();
