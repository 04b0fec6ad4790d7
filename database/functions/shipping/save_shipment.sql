-- Makes a shipment of the lines that were laid together for it. What was taken out again can go with another one.
create or replace function save_shipment(lshh text, fhrq text, thfs text, qidian text, PlateNumber text, sjName text,
                                         PhoneNumber text, fhy text, beizhu text) returns void
language plpgsql as $$
declare
    documents constant text[] := array(select distinct w.djbh from wlgl_add_dj w where w.lshh = save_shipment.lshh);
    taken text;
begin
    perform pg_advisory_xact_lock(hashtext('shipment ' || lshh));
    if exists (select from wlglhz h where h.lshh = save_shipment.lshh) then
        return; -- the answer was lost
    end if;
    perform from cwk c where c.djbh = any (documents) order by c.djbh for update;
    select string_agg(distinct w.djbh, '、' order by w.djbh) into taken
    from wlgl_add_dj w
    where w.lshh = save_shipment.lshh
      and (w.djbh, w.dj_sort) in (select l.djbh, l.dj_sort from wlglmx l union all select l.djbh, l.dj_sort
                                  from wlglmx_yfh l);
    if taken is not null then
        perform refuse(3, format('单据 %s 已在另一张发货单里，请删除它的明细', taken));
    end if;
    insert into wlglhz (lshh, fhrq, thfs, qidian, PlateNumber, sjName, PhoneNumber, fhy, beizhu)
    values (lshh, fhrq, thfs, qidian, PlateNumber, sjName, PhoneNumber, fhy, beizhu);
    perform copy_rows('wlgl_add_dj', 'wlglmx', 'lshh', lshh);
    perform refuse_reversed(lshh, '请删除它的明细');
    perform mark_shipped(documents);
    delete from wlgl_add_dj w where w.lshh = save_shipment.lshh;
end $$;
