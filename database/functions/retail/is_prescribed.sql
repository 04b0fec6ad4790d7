-- Whether a prescription names so much of a goods. In a clinic the number is that of the case, whose doctor decides; it
-- counts once it says who that is, who the patient and what the diagnosis.
create or replace function is_prescribed(number text, spid text, quantity numeric) returns boolean
language sql stable as $$
    select exists (select from GSP_ChuFang_mx c where (c.djbh, c.spid) = (is_prescribed.number, is_prescribed.spid)
                   having sum(c.shl) >= is_prescribed.quantity)
        or exists (select from Clinic_PatientcaseHistory_Master c join Base_Info_YiShi d on d.YshName = c.ShenHeRen
                   where c.chfdjbh = is_prescribed.number and c.CardCode <> '' and c.LinChuangZhenDuan <> '');
$$;
