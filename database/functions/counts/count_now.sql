-- Whoever writes a count into a sheet has looked at the shelf at this moment: the line is held against the books of
-- now, whatever stock it was made with. Who copies a count says when that was. The argument is the column that tells
-- whether it is counted.
create or replace function count_now() returns trigger
language plpgsql as $$
declare
    is_counted constant boolean := to_jsonb(new) ->> tg_argv[0] = '是';
    book record;
begin
    select * into book from book_of_lines(new.djbh, array[new.spid]) b where b.dj_sn = new.dj_sn;
    if found then
        new.pihao := book.pihao;
        new.zhmshl := book.zhmshl;
        new.zhmje := book.zhmje;
        new.chbdj := coalesce(book.chbdj, new.chbdj);
        new.plh := book.plh;
    end if;
    new.counted_at := coalesce(book.counted_at, nextval('look_serial'));
    new.shpje := round(coalesce(new.shpshl, 0) * new.chbdj, 2);
    new.psshl := case when is_counted then new.zhmshl - new.shpshl else 0 end;
    new.psje := case when is_counted then new.zhmje - new.shpje else 0 end;
    return new;
end $$;

create or replace trigger count_now before update on temp_PanDian_Input_Records for each row
when (new.counted_at = 0 and old.counted_at <> 0 or new.counted_at = old.counted_at and (
    (new.shpshl, new.IsNo_PanDian) is distinct from (old.shpshl, old.IsNo_PanDian)
    or new.PanDian_Flag = '是' and old.PanDian_Flag <> '是')) -- the same number again is a new look
execute function count_now('isno_pandian');
create or replace trigger count_now before update on Base_PanDian_New_mx for each row
when (new.counted_at = 0 and old.counted_at <> 0 or new.counted_at = old.counted_at
      and (new.shpshl, new.IsNo_PanDian) is distinct from (old.shpshl, old.IsNo_PanDian))
execute function count_now('isno_pandian');
create or replace trigger count_now before update on pdmx for each row
when (new.counted_at = 0 and old.counted_at <> 0 or new.counted_at = old.counted_at
      and (new.shpshl, new.pdbz) is distinct from (old.shpshl, old.pdbz))
execute function count_now('pdbz');
