-- The bill that books or hands over goods of a prescription closes it. One that comes later isn't sold on it again,
-- unless it goes on with the slip that closed it, or is handed over again.
create or replace function close_prescription(lshh text, goes_on boolean default false) returns void
language plpgsql as $$
declare
    prescription GSP_ChuFang_hz;
begin
    select p.* into prescription from tmp_pos_mast m join GSP_ChuFang_hz p on p.djbh = m.chfdjbh
    where m.lshh = close_prescription.lshh
      and exists (select from GSP_ChuFang_mx c join tmp_pos_mxls l on l.spid = c.spid
                  where c.djbh = p.djbh and l.lshh = m.lshh)
    for update of p;
    if prescription.is_zx = '是' and not goes_on
       and not exists (select from tmp_pos_mast_hj s where s.lshh = close_prescription.lshh) then
        perform refuse(3, format('处方单 %s 已经销售，请删除它的药品或重新录入处方', prescription.djbh));
    end if;
    update GSP_ChuFang_hz p set is_zx = '是' where p.djbh = prescription.djbh;
    update GSP_ChuFang_mx c set is_zx = '是' where c.djbh = prescription.djbh;
end $$;
