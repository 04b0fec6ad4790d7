-- Stores a promotion from the lines of its number in the edit buffer. Kind 7: pay less from a quantity on; 8: every second
-- one at half price.
create or replace function SPRetail_PromotionManage(
    clientid text, FangAnCode text, FangAnName text, youxj integer, Remark text, cxshl numeric default 0,
    cxje numeric default 0, fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
begin
    if not exists (select from temp_cuxfamx t where t.cxfabh = FangAnCode) then
        if exists (select from cuxfahz h where h.cxfabh = FangAnCode) then
            return;
        end if;
        perform refuse(1, '促销方案里没有商品，请先添加商品');
    elsif youxj = 7 and (coalesce(cxshl, 0) <= 0 or coalesce(cxje, 0) <= 0) then
        perform refuse(1, '购买数量和立减金额都必须大于零，请重新填写');
    end if;
    delete from cuxfamx m where m.cxfabh = FangAnCode;
    delete from cuxfahz h where h.cxfabh = FangAnCode;
    insert into cuxfahz (cxfabh, cxfamch, youxj, rq, fdbs, beizhu)
    values (FangAnCode, FangAnName, youxj, to_char(current_date, 'yyyy-mm-dd'), fdbs, Remark);
    perform copy_rows('temp_cuxfamx', 'cuxfamx', 'cxfabh', FangAnCode, jsonb_build_object('youxj', youxj, 'fdbs', fdbs)
                      || case when youxj = 7 then jsonb_build_object('cxshl', cxshl, 'cxje', cxje) else '{}' end);
    delete from temp_cuxfamx t where t.cxfabh = FangAnCode;
end $$;
