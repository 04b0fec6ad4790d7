-- Refuses to value stock anew that isn't as the document found it: its difference would be taken twice.
create or replace function check_costs(lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    wrong record;
begin
    for wrong in
        select l.spid, max(l.RowGuid) as line, count(*) as times, bool_and(l.shl is not distinct from p.hwshl
                                                   and l.ychbdj is not distinct from p.chbdj) as stands
        from unnest(lines) l
        left join hwsp p using (hw, spid) group by l.hw, l.spid loop
        if wrong.times > 1 then
            perform refuse(1, goods_label(wrong.spid) || '在本单里有多行，请只留一行', wrong.line);
        elsif not wrong.stands then
            perform refuse(3, goods_label(wrong.spid) || '的库存数量或成本价已经变动，请删除后重新选择', wrong.line);
        end if;
    end loop;
end $$;
