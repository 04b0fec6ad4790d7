-- Boxes of one receipt and number expire on one day: who corrects it at one location corrects it wherever it was written
-- so, also on loose units that came out of them.
create or replace function date_together() returns trigger
language plpgsql as $$
begin
    update Store_pihao_pici b set sxrq = new.sxrq, baozhiqi = new.baozhiqi
    where b.pici_from = new.pici_from and b.pihao = new.pihao and (b.sxrq, b.baozhiqi) = (old.sxrq, old.baozhiqi);
    return null;
end $$;

create or replace trigger date_together after update of sxrq, baozhiqi on Store_pihao_pici
for each row when (new.pihao = old.pihao and (new.sxrq, new.baozhiqi) <> (old.sxrq, old.baozhiqi))
execute function date_together();
