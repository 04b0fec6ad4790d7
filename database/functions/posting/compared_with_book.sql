-- The lines of a count against the stock of the moment when somebody counted: what was sold since isn't missing, and what another
-- count has booked since isn't missing once more. Where somebody has looked again for such a count, this one has nothing to say. Boxes with
-- one batch number are one thing to count, however many deliveries they came with: when several lines have it, the first one tells what is
-- missing of all of them.
create or replace function compared_with_book(head jsonb, lines jsonb[]) returns jsonb[]
language plpgsql stable as $$
declare
    batches constant text[] := array(
        select concat_ws(' ', l ->> 'spid', coalesce(nullif(l ->> 'hw', ''), head ->> 'hw'), batch_number(l ->> 'guidpici', l ->> 'pihao'))
        from unnest(lines) with ordinality o(l, n) order by n);
    outdated constant integer[] := array(
        select o.n
        from unnest(lines, batches) with ordinality o(l, batch, n)
        join posted_looks((select min(nullif(line_number(l, 'counted_at'), 0)) from unnest(lines) l)::bigint,
                          array(select l ->> 'spid' from unnest(lines) l)) k
          on concat_ws(' ', k.spid, k.hw, batch_number(k.GuidPiCi, k.pihao)) = o.batch
        where k.counted_at > nullif(line_number(o.l, 'counted_at'), 0));
    line jsonb;
    place text;
    number text;
    book record;
    counted numeric;
    there numeric; -- what this line is held against
    value numeric;
    worth numeric; -- of what was counted
    compared jsonb[] := array[]::jsonb[];
begin
    for i in 1 .. cardinality(lines) loop
        line := lines[i];
        if line ->> 'pdbz' is distinct from '是' then
            perform refuse(1, goods_label(line ->> 'spid') || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除');
        end if;
        place := coalesce(nullif(line ->> 'hw', ''), head ->> 'hw');
        number := batch_number(line ->> 'guidpici', line ->> 'pihao');
        counted := line_number(line, 'shpshl');
        select * into book from book_stock(line ->> 'spid', place, number);
        worth := round(counted * book.chbdj, 2);
        if array_position(batches, batches[i]) < i or i = any (outdated) then
            there := counted;
            value := worth;
        else
            there := book.zhmshl;
            if line ->> 'after_plh' <> '' then
                select line_number(line, 'zhmshl') - coalesce(sum(k.chkshl), 0) into there
                from splsk k
                where k.spid = line ->> 'spid' and k.plh > line ->> 'after_plh' and k.djbs = 'CPD' and k.hw = place and k.pihao = number;
            end if;
            select there + counted - sum(line_number(o.l, 'shpshl')) into there -- less what the others have counted
            from unnest(lines, batches) o(l, batch) where o.batch = batches[i];
            value := book.zhmje + round((there - book.zhmshl) * book.chbdj, 2);
        end if;
        if i = any (outdated) then
            line := line || jsonb_build_object('beizhu', concat_ws('，', nullif(line ->> 'beizhu', ''), '后来又盘点过，以后者为准'));
        end if;
        if there - counted > coalesce((select b.shl from Store_pihao_pici b where b.GuidPiCi = line ->> 'guidpici'), 0) then
            line := line || jsonb_build_object('guidpici', '', 'pihao', number); -- more than one delivery is missing
        end if;
        compared := compared || (line || jsonb_build_object('zhmshl', there, 'zhmje', value, 'chbdj', book.chbdj, 'shpje', worth,
                                                            'psshl', there - counted, 'psje', value - worth,
                                                            'counted_at', coalesce(nullif(line_number(line, 'counted_at'), 0), book.counted_at)));
    end loop;
    return compared;
end $$;
