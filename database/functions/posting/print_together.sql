-- Boxes of one delivery and number have one thing printed on them: who corrects the number or a date at one location
-- corrects it wherever they lie, also on loose units that came out of them and on those that may still come back. Without
-- a number nobody can tell that those of another line are the same. Waits until all that is corrected together is stored.
create or replace function print_together() returns trigger
language plpgsql as $$
declare
    receipts constant text[] := case when old.pihao = '' then array[new.pici_from] else came_together(new.pici_from) end;
    boxes known_batches;
begin
    select * into boxes from known_batches b where b.GuidPiCi = new.GuidPiCi; -- may have been corrected once more
    update Store_pihao_pici b set (pihao, sxrq, baozhiqi) = (boxes.pihao, boxes.sxrq, boxes.baozhiqi)
    where b.pici_from = any (receipts) and b.pihao = old.pihao
      and (b.pihao, b.sxrq, b.baozhiqi) is distinct from (boxes.pihao, boxes.sxrq, boxes.baozhiqi);
    update removed_batches b set (pihao, sxrq, baozhiqi) = (boxes.pihao, boxes.sxrq, boxes.baozhiqi)
    where b.pici_from = any (receipts) and b.pihao = old.pihao
      and (b.pihao, b.sxrq, b.baozhiqi) is distinct from (boxes.pihao, boxes.sxrq, boxes.baozhiqi);
    return null;
end $$;

drop trigger if exists print_together on Store_pihao_pici;
create constraint trigger print_together after update of pihao, sxrq, baozhiqi on Store_pihao_pici
deferrable initially deferred for each row when (new.pici_from <> ''
                   and (new.pihao, new.sxrq, new.baozhiqi) is distinct from (old.pihao, old.sxrq, old.baozhiqi))
execute function print_together();
drop function if exists date_together() cascade; -- only dates
