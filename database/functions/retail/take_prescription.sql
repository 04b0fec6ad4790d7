-- A prescription is filled at one till at a time: its number goes into the open bill, whose goods it then allows. Again,
-- or instead of another one, as long as none of those goods have come: the till may have lost its server in between.
create or replace function take_prescription(djbh text, lshh text) returns void
language plpgsql as $$
declare
    sold text;
    elsewhere text;
begin
    select p.is_zx into sold from GSP_ChuFang_hz p where p.djbh = take_prescription.djbh for update;
    if not found or sold = '是' then
        perform refuse(3, format('处方单 %s 已经销售或删除，请刷新后重新选择', djbh));
    end if;
    select m.chfdjbh into elsewhere from tmp_pos_mast m where m.lshh = take_prescription.lshh for update;
    if exists (select from GSP_ChuFang_mx c join tmp_pos_mxls l using (spid)
               where (c.djbh, l.lshh) = (elsewhere, take_prescription.lshh))
       or is_prescribed(elsewhere, '', 0) and exists (select from tmp_pos_mxls l join spkfk g using (spid)
               where l.lshh = take_prescription.lshh and g.isno_pchfxs = '是') then -- from the clinic
        perform refuse(4, format('本单已经有处方单 %s，请先收款', elsewhere));
    end if;
    elsewhere := case when elsewhere is distinct from djbh then prescription_at(djbh) end;
    if elsewhere is not null then
        perform refuse(4, format('处方单 %s 已经在%s上，请在那里收款或取消', djbh, elsewhere));
    end if;
    update tmp_pos_mast m set chfdjbh = take_prescription.djbh where m.lshh = take_prescription.lshh;
end $$;
