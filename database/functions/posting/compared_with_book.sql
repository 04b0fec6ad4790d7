-- The lines of a count against the stock of the moment when somebody counted: what was sold since isn't missing, and what another
-- count has booked since isn't missing once more. Boxes with one batch number are one thing to count, however many deliveries they came
-- with: when several lines have it, the first one tells what is missing of all of them.
create or replace function compared_with_book(head jsonb, lines jsonb[]) returns jsonb[]
language plpgsql stable as $$
declare
    line jsonb;
    place text;
    number text;
    batch text;
    book record;
    counted numeric;
    worth numeric;
    since numeric; -- came or went
    seen text[] := array[]::text[];
    compared jsonb[] := array[]::jsonb[];
begin
    foreach line in array lines loop
        if line ->> 'pdbz' is distinct from '是' then
            perform refuse(1, goods_label(line ->> 'spid') || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除');
        end if;
        place := coalesce(nullif(line ->> 'hw', ''), head ->> 'hw');
        number := batch_number(line ->> 'guidpici', line ->> 'pihao');
        batch := concat_ws(' ', line ->> 'spid', place, number);
        counted := line_number(line, 'shpshl');
        select * into book from book_stock(line ->> 'spid', place, number);
        if batch = any (seen) then
            book.zhmshl := counted;
            book.zhmje := round(counted * book.chbdj, 2);
        else
            since := 0;
            if line ->> 'after_plh' <> '' then
                select line_number(line, 'zhmshl') - book.zhmshl - coalesce(sum(k.chkshl), 0) into since
                from splsk k
                where k.spid = line ->> 'spid' and k.plh > line ->> 'after_plh' and k.djbs = 'CPD' and k.hw = place and k.pihao = number;
            end if;
            select since - coalesce(sum(line_number(o, 'shpshl')), 0) + counted into since
            from unnest(lines) o
            where o ->> 'spid' = line ->> 'spid' and coalesce(nullif(o ->> 'hw', ''), head ->> 'hw') = place and batch_number(o ->> 'guidpici', o ->> 'pihao') = number;
            book.zhmshl := book.zhmshl + since;
            book.zhmje := book.zhmje + round(since * book.chbdj, 2);
        end if;
        seen := seen || batch;
        worth := round(counted * book.chbdj, 2);
        if book.zhmshl - counted > coalesce((select b.shl from Store_pihao_pici b where b.GuidPiCi = line ->> 'guidpici'), 0) then
            line := line || jsonb_build_object('guidpici', '', 'pihao', number); -- more than one delivery is missing
        end if;
        compared := compared || (line || jsonb_build_object('zhmshl', book.zhmshl, 'zhmje', book.zhmje, 'chbdj', book.chbdj, 'shpje', worth,
                                                            'psshl', book.zhmshl - counted, 'psje', book.zhmje - worth));
    end loop;
    return compared;
end $$;
