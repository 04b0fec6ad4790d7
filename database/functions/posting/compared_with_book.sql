-- The lines of a count against the stock of the moment when somebody counted: what was sold since isn't missing, and what another
-- count has booked since isn't missing once more. A batch on several lines was counted in parts: the first one has its book quantity,
-- the others add to the count.
create or replace function compared_with_book(head jsonb, lines jsonb[]) returns jsonb[]
language plpgsql stable as $$
declare
    line jsonb;
    place text;
    batch text;
    book record;
    counted numeric;
    since numeric; -- came or went
    worth numeric;
    seen text[] := array[]::text[];
    compared jsonb[] := array[]::jsonb[];
begin
    foreach line in array lines loop
        if line ->> 'pdbz' is distinct from '是' then
            perform refuse(1, goods_label(line ->> 'spid') || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除');
        end if;
        place := coalesce(nullif(line ->> 'hw', ''), head ->> 'hw');
        batch := concat_ws(' ', line ->> 'spid', place, coalesce(nullif(line ->> 'guidpici', ''), line ->> 'pihao'));
        select * into book from book_stock(line ->> 'spid', place, line ->> 'guidpici', line ->> 'pihao');
        if batch = any (seen) then
            book.zhmshl := 0;
            book.zhmje := 0;
        elsif line ->> 'after_plh' <> '' then
            select line_number(line, 'zhmshl') - book.zhmshl - coalesce(sum(k.chkshl), 0) into since
            from splsk k
            where k.spid = line ->> 'spid' and k.plh > line ->> 'after_plh' and k.djbs = 'CPD' and k.hw = place
              and case when line ->> 'guidpici' <> '' then k.GuidPiCi = line ->> 'guidpici' else k.pihao = line ->> 'pihao' end;
            book.zhmshl := book.zhmshl + since;
            book.zhmje := book.zhmje + round(since * book.chbdj, 2);
        end if;
        seen := seen || batch;
        counted := line_number(line, 'shpshl');
        worth := round(counted * book.chbdj, 2);
        compared := compared || (line || jsonb_build_object('zhmshl', book.zhmshl, 'zhmje', book.zhmje, 'chbdj', book.chbdj, 'shpje', worth,
                                                            'psshl', book.zhmshl - counted, 'psje', book.zhmje - worth));
    end loop;
    return compared;
end $$;
