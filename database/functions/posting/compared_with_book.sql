-- The lines of a count against the stock of the moment when somebody counted: what was sold since isn't missing, and what another
-- count has booked since isn't missing once more. Where somebody has looked again for such a count, this one has nothing to say. Boxes with
-- one batch number are one thing to count, however many deliveries they came with: when several lines have it, the first one tells what is
-- missing of all of them.
create or replace function compared_with_book(head jsonb, lines tmp_dj_line[]) returns tmp_dj_line[]
language plpgsql stable as $$
declare
    batches constant text[] := array(
        select concat_ws(' ', l.spid, coalesce(nullif(l.hw, ''), head ->> 'hw'), batch_number(l.GuidPiCi, l.pihao)) from unnest(lines) l);
    outdated constant integer[] := array(
        select n
        from generate_subscripts(lines, 1) n
        join posted_looks((select min(nullif(l.counted_at, 0)) from unnest(lines) l), array(select l.spid from unnest(lines) l)) k
          on concat_ws(' ', k.spid, k.hw, batch_number(k.GuidPiCi, k.pihao)) = batches[n]
        where k.counted_at > nullif(lines[n].counted_at, 0));
    line tmp_dj_line;
    place text;
    number text;
    book record;
    counted numeric;
    there numeric; -- what this line is held against
    value numeric;
    worth numeric; -- of what was counted
    compared tmp_dj_line[] := array[]::tmp_dj_line[];
begin
    for i in 1 .. cardinality(lines) loop
        line := lines[i];
        if line.pdbz is distinct from '是' then
            perform refuse(1, goods_label(line.spid) || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除');
        end if;
        place := coalesce(nullif(line.hw, ''), head ->> 'hw');
        number := batch_number(line.GuidPiCi, line.pihao);
        counted := line.shpshl;
        select * into book from book_stock(line.spid, place, number);
        worth := round(counted * book.chbdj, 2);
        if array_position(batches, batches[i]) < i or i = any (outdated) then
            there := counted;
            value := worth;
        else
            there := book.zhmshl;
            if line.after_plh <> '' then
                select line.zhmshl - coalesce(sum(k.chkshl), 0) into there
                from splsk k
                where k.spid = line.spid and k.plh > line.after_plh and k.djbs = 'CPD' and k.hw = place and k.pihao = number;
            end if;
            select there + counted - sum(lines[n].shpshl) into there -- less what the others have counted
            from generate_subscripts(lines, 1) n where batches[n] = batches[i];
            value := book.zhmje + round((there - book.zhmshl) * book.chbdj, 2);
        end if;
        if i = any (outdated) then
            line.beizhu := concat_ws('，', nullif(line.beizhu, ''), '后来又盘点过，以后者为准');
        end if;
        if there - counted > coalesce((select b.shl from Store_pihao_pici b where b.GuidPiCi = line.GuidPiCi), 0) then
            line.GuidPiCi := ''; -- more than one delivery is missing
            line.pihao := number;
        end if;
        line.zhmshl := there;
        line.zhmje := value;
        line.chbdj := book.chbdj;
        line.shpje := worth;
        line.psshl := there - counted;
        line.psje := value - worth;
        line.counted_at := coalesce(nullif(line.counted_at, 0), book.counted_at);
        compared := compared || line;
    end loop;
    return compared;
end $$;
