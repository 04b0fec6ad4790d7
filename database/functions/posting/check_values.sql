-- Refuses quantities, prices and dates that no document of the type may have, however they came into it.
create or replace function check_values(rule S_BillPosting, lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    line tmp_dj_line;
    quantity numeric;
begin
    foreach line in array lines loop
        perform set_config('shop.line', line.RowGuid, true);
        quantity := typed_quantity(rule, line);
        if counts_up(rule) and (quantity < 0 or quantity + greatest(line.jshshl, 0) = 0) then
            perform refuse(1, goods_label(line.spid) || '的数量必须大于零，请重新填写');
        elsif quantity <> round(quantity, 2) then
            perform refuse(1, goods_label(line.spid) || '的数量最多两位小数，请重新填写');
        elsif rule.djbs = 'CFD' and quantity <> trunc(quantity) and not sold_in_parts(line.spid) then -- no till sells it
            perform refuse(1, goods_label(line.spid) || '不拆零销售，数量必须是整数，请重新填写');
        elsif line.jshshl < 0 then
            perform refuse(1, goods_label(line.spid) || '的拒收数量不能小于零，请重新填写');
        elsif rule.failed = 'rejected' and line.dhshl > 0 and line.dhshl <> line.shl + line.jshshl then
            perform refuse(1, format('%s到货 %s，但合格 %s、不合格 %s：请填写不合格数；如果其余的以后再验收，请修改到货数量', goods_label(line.spid),
                                     trim_scale(line.dhshl), trim_scale(line.shl), trim_scale(line.jshshl)));
        elsif line.baosshl <> 0 and line.baoyshl <> 0 then
            perform refuse(1, goods_label(line.spid) || '的报损数量和报溢数量只能填一个，请分成两行');
        elsif line.baosshl = 0 and line.baoyshl = 0 then
            perform refuse(1, goods_label(line.spid) || '还没有填写报损数量或报溢数量');
        elsif rule.movement = 'points' and line.jifenzj = 0 then
            perform refuse(1, '增减积分不能为零，请重新填写');
        elsif least(line.nhshj, line.ndj, line.nchbdj, line.dbdj, line.diaordj, line.diaocdj) < 0
           -- there it is a difference
           or rule.movement not in ('price', 'cost') and least(line.hshj, line.dj) < 0 then
            perform refuse(1, goods_label(line.spid) || '的单价不能小于零，请重新填写');
        end if;
        if rule.comesin and rule.partner <> 'store' then      -- there a batch gets its dates
            if not possible_day(line.baozhiqi) then
                perform refuse(1, format('%s的生产日期“%s”没有这一天，请重新填写', goods_label(line.spid), line.baozhiqi));
            elsif not possible_day(line.sxrq) then
                perform refuse(1, format('%s的有效期至“%s”没有这一天，请重新填写', goods_label(line.spid), line.sxrq));
            end if;
        end if;
    end loop;
    perform set_config('shop.line', '', true);
end $$;
