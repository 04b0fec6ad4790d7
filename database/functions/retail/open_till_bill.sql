-- A fresh bill for a till: its head, and a row for each way to pay, cash first.
create or replace function open_till_bill(
    djlx text, djbs text, ktid text, fdbs text default '', out djbh text, out lshh text)
language plpgsql as $$
declare
    till constant text := upper(trim(ktid));
begin
    if length(till) is distinct from 3 then
        perform refuse(1, '款台标识必须为三位，例如 LSA，请在收款台的 POSdevice.INI 里更正');
    end if;
    if not exists (select from usable_books z where z.kind = 'cash') then
        perform refuse(2, '没有启用“现金”收款方式，请先在“帐薄资料”里启用');
    end if;
    djbh := next_number(djbs, djbs || till);
    lshh := next_number('POS');
    insert into tmp_pos_mast (lshh, djbh, djlx, sktid, rq, ontime, xiaoph, fdbs)
    values (lshh, djbh, djlx, till, day_in(0), to_char(clock_timestamp(), 'hh24:mi:ss'),
            till || '草', fdbs);
    -- What a partner has paid in advance can't pay at a till.
    insert into tmp_pos_jels (lshh, RowID, jsfsid, jsfsmch)
    select open_till_bill.lshh, row_number() over (order by z.kind <> 'cash', z.RowID, z.jsfsbh), z.jsfsid, z.jsfsmch
    from usable_books z where z.kind <> 'prepaid';
end $$;
