-- Refuses a shipment with goods that were taken back after they had been put into it.
create or replace function refuse_reversed(lshh text, advice text) returns void
language plpgsql as $$
declare
    reversed text;
begin
    perform from cwk c where c.djbh in (select l.djbh from wlglmx l where l.lshh = refuse_reversed.lshh) order by c.djbh
    for update;
    select string_agg(l.djbh || ' ' || l.spmch, '、' order by l.djbh, l.dj_sort) into reversed
    from wlglmx l
    where l.lshh = refuse_reversed.lshh
      and not exists (select from ywmxk y where (y.djbh, y.dj_sort, y.spid) = (l.djbh, l.dj_sort, l.spid)
                      and y.is_chonghong = '否');
    if reversed is not null then
        perform refuse(3, format('%s 已经冲红，%s', reversed, advice));
    end if;
end $$;
