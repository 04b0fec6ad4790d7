-- The bill that books or hands over goods of a prescription closes it. One that comes later isn't sold on it again,
-- unless it goes on with the slip that closed it, or is handed over again. When nothing of the prescription is left on
-- it, somebody else may fill that.
create or replace function close_prescription(lshh text) returns void
language plpgsql as $$
declare
    mine constant text := (
        select p.djbh from tmp_pos_mast m join GSP_ChuFang_hz p on p.djbh = m.chfdjbh
        where m.lshh = close_prescription.lshh
          and exists (select from GSP_ChuFang_mx c join tmp_pos_mxls l on l.spid = c.spid
                      where c.djbh = p.djbh and l.lshh = m.lshh));
    slips constant text[] := array(
        select s.chfdjbh from tmp_pos_mast m
        join tmp_pos_mast_hj s on s.lshh in (m.lshh, nullif(m.lshh_hj, '')) or s.xiaoph = nullif(m.xiaoph_old, '')
        where m.lshh = close_prescription.lshh
          and exists (select from GSP_ChuFang_mx c join tmp_pos_mxls_hj l on l.spid = c.spid
                      where c.djbh = s.chfdjbh and l.xiaoph = s.xiaoph));
begin
    perform from GSP_ChuFang_hz p where p.djbh = any (slips || mine) order by p.djbh for update;
    if mine <> all (slips) and exists (select from GSP_ChuFang_hz p where (p.djbh, p.is_zx) = (mine, '是')) then
        perform refuse(3, format('处方单 %s 已经销售，请删除它的药品或重新录入处方', mine));
    end if;
    update GSP_ChuFang_hz p set is_zx = case when p.djbh = mine then '是' else '否' end
    where p.djbh = any (slips || mine);
    update GSP_ChuFang_mx c set is_zx = case when c.djbh = mine then '是' else '否' end
    where c.djbh = any (slips || mine);
end $$;
