-- The slip manager deletes a waiting slip; the prescription that it has filled can be filled again. One that is gone
-- already is no fault.
create or replace function SBP_ls_huajia_BillDelete(xiaoph text) returns void
language plpgsql as $$
declare
    slip tmp_pos_mast_hj;
    is_filled boolean; -- by this slip, with whatever is left of it
begin
    perform from GSP_ChuFang_hz p join tmp_pos_mast_hj m on m.chfdjbh = p.djbh
    where m.xiaoph = SBP_ls_huajia_BillDelete.xiaoph for update of p; -- first, as whoever is paid for it does
    select * into slip from tmp_pos_mast_hj m where m.xiaoph = SBP_ls_huajia_BillDelete.xiaoph for update;
    if not found then
        return;
    end if;
    is_filled := exists (select from GSP_ChuFang_mx c join tmp_pos_mxls_hj l using (spid)
                         where (c.djbh, l.xiaoph) = (slip.chfdjbh, slip.xiaoph));
    perform remove_slip(xiaoph);
    update GSP_ChuFang_hz p set is_zx = '否' where p.djbh = slip.chfdjbh and is_filled;
    update GSP_ChuFang_mx c set is_zx = '否' where c.djbh = slip.chfdjbh and is_filled;
end $$;
