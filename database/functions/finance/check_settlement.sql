-- Refuses a settlement that has nothing to settle, whose lines have changed since they were listed, or whose money
-- isn't what is settled: less only by an agreed rate or by less than 1 a document, more never.
create or replace function check_settlement(clientid text, dwbh text) returns void
language plpgsql as $$
declare
    line record;
    due numeric;
    received numeric;
    documents integer;
begin
    if not exists (select from tmp_js_mxls l where l.clientid = check_settlement.clientid and l.jiesje <> 0) then
        perform refuse(1, '没有要结算的明细，请先勾兑单据');
    end if;
    for line in select l.*, o.hsje - o.yisfje as open, coalesce(o.dwbh, '') as owner,
        (o.hsje, o.yisfje) is distinct from (l.hsje, l.yisfje) as changed
                from tmp_js_mxls l left join mxysyf o on (o.djbh, o.dj_sn) = (l.djbh, l.recnum)
                where l.clientid = check_settlement.clientid order by l.djbh, l.recnum loop
        if line.changed then
            perform refuse(3, format('单据 %s 第 %s 行的未结金额已经变动，请重新勾兑', line.djbh, line.recnum));
        elsif line.owner <> line.dwbh or dwbh <> '' and line.owner <> dwbh then
            perform refuse(1, format('单据 %s 不属于所选单位，请重新勾兑', line.djbh));
        elsif abs(line.jiesje) > abs(line.open) then
            perform refuse(1, format('单据 %s 第 %s 行只有 %s 元未结，不能结 %s 元', line.djbh, line.recnum, as_money(line.open),
                                     as_money(line.jiesje)));
        end if;
    end loop;

    select sum(l.jiesje), count(distinct l.djbh) into due, documents from tmp_js_mxls l
    where l.clientid = check_settlement.clientid;
    if exists (select from (select jskl from tmp_jsmxk m where m.clientid = check_settlement.clientid
                            union all select jskl from tmp_dj_jsmx t
                            where t.clientid = check_settlement.clientid and t.jieqing = 1) r
               where r.jskl not between 0 and 100) then
        perform refuse(1, '结算扣率只能是 0 到 100，请更正');
    end if;
    select due - coalesce(sum(m.cysyfk - round((m.cysyfk - m.koulje) * m.jskl / 100, 2)), 0),
           coalesce(sum(m.sjsz), 0) into due, received
    from tmp_jsmxk m where m.clientid = check_settlement.clientid;
    if received <> due and (sign(due) * (due - received) <= 0 or abs(due - received) >= documents) then
        perform refuse(1, format('应收付 %s 元，实际收支却是 %s 元。多收付的请登记为预付款；少收付的请减少结算金额，或填写结算扣率',
                                 as_money(due), as_money(received)));
    end if;
    if exists (select from tmp_jsmxk m where m.clientid = check_settlement.clientid and m.sjsz * due < 0) then
        perform refuse(1, '各种收付方式的实际收支正负要一致，请更正');
    end if;
end $$;
