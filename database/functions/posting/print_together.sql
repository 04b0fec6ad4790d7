-- Boxes of one receipt and number have one thing printed on them: who corrects the number or a date at one location
-- corrects it wherever they lie, also on loose units that came out of them and on those that may still come back.
create or replace function print_together() returns trigger
language plpgsql as $$
begin
    update Store_pihao_pici b set (pihao, sxrq, baozhiqi) = (new.pihao, new.sxrq, new.baozhiqi)
    where b.pici_from = new.pici_from and b.pihao = old.pihao
      and (b.pihao, b.sxrq, b.baozhiqi) is distinct from (new.pihao, new.sxrq, new.baozhiqi);
    update removed_batches b set (pihao, sxrq, baozhiqi) = (new.pihao, new.sxrq, new.baozhiqi)
    where b.pici_from = new.pici_from and b.pihao = old.pihao
      and (b.pihao, b.sxrq, b.baozhiqi) is distinct from (new.pihao, new.sxrq, new.baozhiqi);
    return null;
end $$;

create or replace trigger print_together after update of pihao, sxrq, baozhiqi on Store_pihao_pici
for each row when (new.pici_from <> ''
                   and (new.pihao, new.sxrq, new.baozhiqi) is distinct from (old.pihao, old.sxrq, old.baozhiqi))
execute function print_together();
drop function if exists date_together() cascade; -- only dates
