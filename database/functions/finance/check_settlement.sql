-- Refuses a settlement that has nothing to settle, whose lines have changed since they were listed, or that is paid with another
-- sum than it settles. A discount is what the rate of the payments says; documents are rounded off by less than 1 (see
-- spread_settlement).
create or replace function check_settlement(clientid text, dwbh text) returns void
language plpgsql as $$
declare
    line record;
    settled record;
    paid record;
begin
    if not exists (select from tmp_js_mxls l where l.clientid = check_settlement.clientid and l.jiesje <> 0) then
        perform refuse(1, '没有要结算的明细，请先勾兑单据');
    end if;
    for line in select l.*, o.hsje - o.yisfje as open, coalesce(o.dwbh, '') as owner, (o.hsje, o.yisfje) is distinct from (l.hsje, l.yisfje) as changed
                from tmp_js_mxls l left join mxysyf o on (o.djbh, o.dj_sn) = (l.djbh, l.recnum)
                where l.clientid = check_settlement.clientid order by l.djbh, l.recnum loop
        if line.changed then
            perform refuse(3, format('单据 %s 第 %s 行的未结金额已经变动，请重新勾兑', line.djbh, line.recnum));
        elsif line.owner <> line.dwbh or dwbh <> '' and line.owner <> dwbh then
            perform refuse(1, format('单据 %s 不属于所选单位，请重新勾兑', line.djbh));
        elsif abs(line.jiesje) > abs(line.open) then
            perform refuse(1, format('单据 %s 第 %s 行只有 %s 元未结，不能结 %s 元', line.djbh, line.recnum, trim_scale(line.open), trim_scale(line.jiesje)));
        end if;
    end loop;

    select sum(l.jiesje) as money, count(distinct l.djbh) as documents into settled
    from tmp_js_mxls l where l.clientid = check_settlement.clientid;
    select coalesce(sum(m.sjsz), 0) as money, coalesce(bool_or(m.sjsz * settled.money < 0), false) as has_change,
           round(abs(settled.money) * coalesce(min(m.jskl), 100) / 100, 2) as least,
           round(abs(settled.money) * coalesce(least(max(m.jskl), 100), 100) / 100, 2) as most into paid
    from tmp_jsmxk m where m.clientid = check_settlement.clientid;
    if paid.has_change or abs(paid.money) > paid.most or abs(paid.money) <= paid.least - settled.documents then
        perform refuse(1, format('本次结算 %s 元，实际收支合计 %s 元，请更正“实际收支”；有折扣请填“结算扣率”',
                                 trim_scale(settled.money), trim_scale(paid.money)));
    end if;
end $$;
