-- Refuses a shipment with lines that were taken back meanwhile: their goods stay here. The rest of their documents may leave.
create or replace function refuse_reversed(lshh text) returns void
language plpgsql as $$
declare
    line wlglmx;
begin
    perform from cwk c where c.djbh in (select l.djbh from wlglmx l where l.lshh = refuse_reversed.lshh) order by c.djbh for update;
    select * into line from wlglmx l
    where l.lshh = refuse_reversed.lshh
      and exists (select from ywmxk y where (y.djbh, y.dj_sort, y.spid, y.is_chonghong) = (l.djbh, l.dj_sort, l.spid, '是'))
    order by l.djbh, l.dj_sort limit 1;
    if found then
        perform refuse(3, format('单据 %s 第 %s 行（%s）已经冲红，不能发货，请删除后重新填写', line.djbh, line.dj_sort, goods_label(line.spid)));
    end if;
end $$;
