-- Who writes a count into a sheet without saying when has counted at this moment: what is missing is told by the books of now,
-- whatever stock the line was made with. The argument is the column that tells whether it is counted.
create or replace function count_now() returns trigger
language plpgsql as $$
declare
    book record;
begin
    new.counted_at := extract(epoch from clock_timestamp()) * 1000000;
    select * into book from book_of_lines(new.djbh, array[new.spid]) b where b.dj_sn = new.dj_sn;
    if found and to_jsonb(new) ->> tg_argv[0] = '是' then
        new.plh := book.plh;
        new.psshl := book.zhmshl - new.shpshl;
        new.psje := book.zhmje - round(new.shpshl * coalesce(book.chbdj, new.chbdj), 2);
    end if;
    return new;
end $$;

create or replace trigger count_now before update of shpshl, IsNo_PanDian on temp_PanDian_Input_Records
for each row when (new.counted_at = old.counted_at) execute function count_now('isno_pandian');
create or replace trigger count_now before update of shpshl, IsNo_PanDian on Base_PanDian_New_mx
for each row when (new.counted_at = old.counted_at) execute function count_now('isno_pandian');
create or replace trigger count_now before update of shpshl, pdbz on pdmx
for each row when (new.counted_at = old.counted_at) execute function count_now('pdbz');
