-- Carries boxes of a receipt back to where they came in, as far as that lacks them: they have been put on the shelf
-- since, and now the receipt is taken back. They go for their own price, as they will leave.
create or replace function carry_back(line tmp_dj_line, quantity numeric) returns void
language plpgsql as $$
declare
    missing numeric := quantity - coalesce((select b.shl from batches_left b
                                                   where b.GuidPiCi = line.GuidPiCi), 0);
    place batches_left;
    part numeric;
    number text;
    worth numeric;
    about constant jsonb := jsonb_build_object('zhy', '冲红前移回');
begin
    for place in select b.* from same_boxes(line.GuidPiCi) b where b.GuidPiCi <> line.GuidPiCi
                 order by b.shl desc, b.GuidPiCi loop
        exit when missing <= 0;
        part := least(missing, place.shl);
        missing := missing - part;
        number := next_number('NEC');
        worth := round(part * abs(line.je - line.ml) / quantity, 2);
        perform leave_average(line.spid, place.hw, part, worth);
        perform move_stock(number, 1, line.spid, place.hw, rkshl => -part, rkje => -worth, GuidPiCi => place.GuidPiCi,
                           about => about);
        perform move_stock(number, 2, line.spid, line.hw, rkshl => part, rkje => worth, GuidPiCi => line.GuidPiCi,
                           about => about);
    end loop;
end $$;
