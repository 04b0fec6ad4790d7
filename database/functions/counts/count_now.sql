-- Who writes a count into a sheet without saying when has counted at this moment: what is missing is told by the books of now,
-- whatever stock the line was made with. The argument is the column that tells whether it is counted.
create or replace function count_now() returns trigger
language plpgsql as $$
declare
    was jsonb;
    line jsonb;
    book record;
begin
    if new.counted_at <> old.counted_at then
        return new;
    end if;
    was := to_jsonb(old);
    line := to_jsonb(new);
    if new.shpshl is not distinct from old.shpshl and line ->> tg_argv[0] = was ->> tg_argv[0]
       and (line ->> 'pandian_flag' = '是' and was ->> 'pandian_flag' <> '是') is not true then        -- the same number again is a new look
        return new;
    end if;
    new.counted_at := extract(epoch from clock_timestamp()) * 1000000;
    select * into book from book_of_lines(new.djbh, array[new.spid]) b where b.dj_sn = new.dj_sn;
    if found and line ->> tg_argv[0] = '是' then
        new.plh := book.plh;
        new.psshl := book.zhmshl - new.shpshl;
        new.psje := book.zhmje - round(new.shpshl * coalesce(book.chbdj, new.chbdj), 2);
    end if;
    return new;
end $$;

-- Without a list of columns: that would keep their types from being changed.
create or replace trigger count_now before update on temp_PanDian_Input_Records for each row execute function count_now('isno_pandian');
create or replace trigger count_now before update on Base_PanDian_New_mx for each row execute function count_now('isno_pandian');
create or replace trigger count_now before update on pdmx for each row execute function count_now('pdbz');
