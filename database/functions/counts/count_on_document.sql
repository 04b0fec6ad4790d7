-- The lines of a document that counts, with what is missing by them. Somebody can have looked long before the document is saved. Boxes with
-- one batch number are one thing to count, however many deliveries they came with: the first line with a number is held against all of them.
create or replace function count_on_document(head jsonb, lines jsonb[]) returns jsonb[]
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    line jsonb;
    look looks;
    book record;
    seen record;
    worth numeric;
begin
    for i in 1 .. cardinality(lines) loop
        line := lines[i];
        if line ->> 'pdbz' is distinct from '是' then
            perform refuse(1, goods_label(line ->> 'spid') || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除');
        end if;
        look := row(number, i, line ->> 'spid', coalesce(nullif(line ->> 'hw', ''), head ->> 'hw'), '', batch_number(line ->> 'guidpici', line ->> 'pihao'),
                    line_number(line, 'zhmshl'), line_number(line, 'shpshl'), 0, coalesce(line ->> 'after_plh', ''), line_number(line, 'counted_at'), null);
        select * into book from book_stock(look.spid, look.hw, look.pihao);
        look.chbdj := book.chbdj;
        if exists (select from looks l where (l.djbh, l.spid, l.hw, l.pihao) = (number, look.spid, look.hw, look.pihao)) then
            look.zhmshl := 0;
        elsif look.plh = '' then
            look.zhmshl := book.zhmshl;
            look.plh := book.after_plh;
        end if;
        look.counted_at := coalesce(nullif(look.counted_at, 0), book.counted_at);
        insert into looks select look.*;
    end loop;
    for seen in select m.*, b.shl as in_batch from missing(number, array(select l.spid from looks l where l.djbh = number)) m
                         left join Store_pihao_pici b on b.GuidPiCi = lines[m.dj_sn] ->> 'guidpici' loop
        line := lines[seen.dj_sn];
        worth := round(seen.shpshl * seen.chbdj, 2);
        if seen.outdated then
            line := line || jsonb_build_object('beizhu', concat_ws('，', nullif(line ->> 'beizhu', ''), '后来又盘点过，以后者为准'));
        end if;
        if seen.psshl > coalesce(seen.in_batch, 0) then
            line := line || jsonb_build_object('guidpici', '', 'pihao', seen.pihao); -- more than one delivery is missing
        end if;
        lines[seen.dj_sn] := line || jsonb_build_object(
            'zhmshl', seen.shpshl + seen.psshl, 'zhmje', worth + seen.psje, 'chbdj', seen.chbdj,
            'shpje', worth, 'psshl', seen.psshl, 'psje', seen.psje, 'counted_at', seen.counted_at);
        update looks l set psshl = seen.psshl where (l.djbh, l.spid, l.dj_sn) = (number, seen.spid, seen.dj_sn);
    end loop;
    return lines;
end $$;
