-- The lines of a document that counts, with what is missing by them. Somebody can have looked long before the document
-- is saved. Boxes with one batch number are one thing to count, however many deliveries they came with: the first line
-- with a number is held against all of them.
create or replace function count_on_document(head jsonb, lines tmp_dj_line[]) returns tmp_dj_line[]
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    line tmp_dj_line;
    look looks;
    book record;
    seen record;
begin
    for i in 1 .. cardinality(lines) loop
        line := lines[i];
        if line.pdbz is distinct from '是' then
            perform refuse(1, goods_label(line.spid) || '还没有填写实盘数量，没有货时请填 0，不盘点时请删除', line.RowGuid);
        end if;
        look := null;
        look.djbh := number;
        look.dj_sn := i;
        look.spid := line.spid;
        look.hw := coalesce(nullif(line.hw, ''), head ->> 'hw');
        look.GuidPiCi := '';
        look.pihao := batch_number(line.GuidPiCi, line.pihao);
        look.shpshl := line.shpshl;
        select * into book from book_stock(look.spid, look.hw, look.pihao);
        look.chbdj := book.chbdj;
        select 0, l.plh, l.counted_at into look.zhmshl, look.plh, look.counted_at
        from looks l where (l.djbh, l.spid, l.hw, l.pihao) = (number, look.spid, look.hw, look.pihao) limit 1;
        if not found then
            look.GuidPiCi := coalesce(nullif(line.GuidPiCi, ''), (
                select b.GuidPiCi from Store_pihao_pici b where (b.spid, b.hw, b.pihao) = (look.spid, look.hw,
                        look.pihao)
                order by b.shl > 0 desc, b.rq desc, b.GuidPiCi desc limit 1), '');        -- its number may be corrected
            look.counted_at := coalesce(nullif(line.counted_at, 0), book.counted_at);
            look.zhmshl := case when line.after_plh <> '' then coalesce(nullif(line.zhmshl, 0), line.kcshl)
                                else book.zhmshl end;
            look.plh := coalesce(nullif(line.after_plh, ''), book.after_plh);
        end if;
        insert into looks select look.*;
    end loop;
    for seen in select * from missing(number, array(select l.spid from unnest(lines) l)) loop
        line := lines[seen.dj_sn];
        if seen.outdated then
            line.beizhu := concat_ws('，', nullif(line.beizhu, ''), '后来又盘点过，以后者为准');
        end if;
        if seen.psshl > coalesce((select b.shl from Store_pihao_pici b where b.GuidPiCi = line.GuidPiCi), 0) then
            line.GuidPiCi := ''; -- more than one delivery is missing
            line.pihao := seen.pihao;
        end if;
        line.chbdj := seen.chbdj;
        line.shpje := round(seen.shpshl * seen.chbdj, 2);
        line.psshl := seen.psshl;
        line.psje := seen.psje;
        line.zhmshl := seen.shpshl + seen.psshl;
        line.zhmje := line.shpje + seen.psje;
        line.counted_at := seen.counted_at;
        lines[seen.dj_sn] := line;
        update looks l set psshl = seen.psshl where (l.djbh, l.spid, l.dj_sn) = (number, seen.spid, seen.dj_sn);
    end loop;
    return lines;
end $$;
