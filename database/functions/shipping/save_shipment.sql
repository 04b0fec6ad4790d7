-- Makes a shipment of the lines that were laid together for it. A document is in one shipment only.
create or replace function save_shipment(lshh text, fhrq text, thfs text, qidian text, PlateNumber text, sjName text, PhoneNumber text, fhy text,
                                         beizhu text) returns void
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
    select string_agg(c.djbh, '、' order by c.djbh) into taken from cwk c where c.djbh = any (documents) and c.yifahuo = '是';
    if taken is not null then
        perform refuse(3, format('单据 %s 已在另一张发货单里，请删除它的明细', taken));
    end if;
    insert into wlglhz (lshh, fhrq, thfs, qidian, PlateNumber, sjName, PhoneNumber, fhy, beizhu)
    values (lshh, fhrq, thfs, qidian, PlateNumber, sjName, PhoneNumber, fhy, beizhu);
    perform copy_rows('wlgl_add_dj', 'wlglmx', 'lshh', lshh);
    perform refuse_reversed(lshh, '请删除它的明细');
    update cwk c set yifahuo = '是' where c.djbh = any (documents);
    delete from wlgl_add_dj w where w.lshh = save_shipment.lshh;
end $$;
