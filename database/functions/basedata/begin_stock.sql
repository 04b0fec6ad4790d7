-- Every article has its row of stock, which postings lock. Until some comes in, a piece costs what it is bought for,
-- without tax.
create or replace function begin_stock() returns trigger
language plpgsql set search_path = public as $$
begin
    insert into spkfjc (spid, chbdj, zhjj, fdbs) values (new.spid, coalesce(new.jj, 0), coalesce(new.hshjj, 0),
                                                         new.fdbs) on conflict do nothing;
    return null;
end $$;

create or replace trigger begin_stock after insert on spkfk for each row execute function begin_stock();
alter table spkfk enable always trigger begin_stock;
