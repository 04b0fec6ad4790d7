-- Stores a promotion, or a changed one in place of the old, from the lines in the edit buffer; they have its number, or
-- the one in cxfabh. What is said of the whole promotion (quantities, amount, rate, period) counts for each line.
create or replace function SPRetail_PromotionManage(
    clientid text, FangAnCode text, FangAnName text, youxj integer, Remark text, cxshl numeric default null,
    cxje numeric default null, fdbs text default '', mkbh text default 'A', zengpshl numeric default null,
    cxkoul numeric default null, cxksrq text default '', cxkssj text default '', cxjsrq text default '',
    cxjssj text default '', rq text default '', cxfabh text default '', username text default '') returns void
language plpgsql as $$
declare
    buffer constant text := coalesce(nullif(SPRetail_PromotionManage.cxfabh, ''), FangAnCode);
begin
    if not exists (select from temp_cuxfamx t where t.cxfabh = buffer) then
        if exists (select from cuxfahz h where h.cxfabh = FangAnCode) then
            return;
        end if;
        perform refuse(1, '促销方案里没有商品，请先添加商品');
    elsif cxshl <= 0 or cxje <= 0 then
        perform refuse(1, '购买数量和立减金额都必须大于零，请重新填写');
    end if;
    delete from cuxfamx m where m.cxfabh = FangAnCode;
    delete from cuxfahz h where h.cxfabh = FangAnCode;
    insert into cuxfahz (cxfabh, cxfamch, youxj, rq, cxksrq, cxkssj, cxjsrq, cxjssj, fdbs, beizhu, cxshl, cxkoul)
    values (FangAnCode, FangAnName, youxj, coalesce(nullif(rq, ''), day_in(0)),
            cxksrq, cxkssj, cxjsrq, cxjssj, fdbs, Remark, coalesce(cxshl, 0), coalesce(cxkoul, 0));
    perform copy_rows('temp_cuxfamx', 'cuxfamx', 'cxfabh', buffer, jsonb_strip_nulls(jsonb_build_object(
        'cxfabh', FangAnCode, 'cxfamch', FangAnName, 'youxj', youxj, 'fdbs', fdbs,
        'cxshl', cxshl, 'zengpshl', zengpshl, 'cxje', cxje, 'cxkoul', cxkoul,
        'cxksrq', cxksrq, 'cxkssj', cxkssj, 'cxjsrq', cxjsrq, 'cxjssj', cxjssj)));
    delete from temp_cuxfamx t where t.cxfabh = buffer;
    perform write_log(username, '促销方案', format('保存: %s %s %s', FangAnCode, FangAnName, (
        select string_agg(concat_ws(' ', g.spbh, nullif(m.cxjg, 0)), '、' order by m.plh)
        from cuxfamx m join spkfk g using (spid) where m.cxfabh = FangAnCode)), fdbs);
end $$;
