-- Refuses lines that take from an earlier document what isn't there: other goods, another partner's, more than is left;
-- and what another document has taken already.
create or replace function check_sources(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    taken record;
    is_trade constant boolean := rule.partner in ('supplier', 'customer');
begin
    for taken in select l.origin, l.spid, l.RowGuid, origin_taken_by(l.origin, head ->> 'djbh') as taker from unnest(lines) l
                 where l.origin <> '' loop
        if taken.taker <> '' then
            perform refuse(3, format('%s已由单据 %s 提取，请删除这一行', goods_label(taken.spid), taken.taker),
                           taken.RowGuid);
        elsif taken.origin like '%|%'       -- it begins with who has sent it
          and not exists (select from mchk d where d.dwbh = head ->> 'dwbh'
                          and d.ref_ent_id = split_part(taken.origin, '|', 1)) then
            perform refuse(1, format('%s是别的供应商发来的，请重新选择单位或明细', goods_label(taken.spid)), taken.RowGuid);
        end if;
    end loop;
    for taken in
        select l.RowGuid, l.source, l.line, l.number, l.goods, l.quantity, o.quantity as open, o.spid, o.dwbh
        from (select l.xgdjbh as source, l.xgRowGuid as line, l.spid as goods, max(l.recnum) as number,
                     max(l.RowGuid) as RowGuid, sum(taken_by(rule, l)) as quantity
              from unnest(lines) l where l.xgdjbh <> '' group by 1, 2, 3) l
        left join (select s.source, o.*
                   from (select distinct l.xgdjbh as source from unnest(lines) l where l.xgdjbh <> '') s
                   cross join open_lines(s.source, head ->> 'djbh') o) o using (source, line)
        order by l.source, l.number loop
        if taken.spid is null then
            -- a store with a database of its own keeps its requests there
            if not coalesce((rule_of(taken.source)).requests, false) then
                perform refuse(3, format('单据 %s 里已经没有%s这一行，请重新提取，或删除这一行后自己录入',
                                         taken.source, goods_label(taken.goods)), taken.RowGuid);
            end if;
        elsif taken.spid <> taken.goods then
            perform refuse(1, format('单据 %s 第 %s 行不是%s，请删除这一行后重新选择', taken.source, taken.number,
                                     goods_label(taken.goods)), taken.RowGuid);
        elsif is_trade and taken.dwbh <> head ->> 'dwbh' and not (rule_of(taken.source)).anypartner then
            perform refuse(1, format('单据 %s 是“%s”的，不是“%s”的，请重新选择单位或明细', taken.source,
                                     (select d.dwmch from mchk d where d.dwbh = taken.dwbh),
                                     (select d.dwmch from mchk d where d.dwbh = head ->> 'dwbh')), taken.RowGuid);
        elsif taken.quantity > taken.open then
            perform refuse(3, format('%s要退回单据 %s，不能收货；货已经送到的，请和它联系', shop_label(r.sender), taken.source),
                           taken.RowGuid)
            from recalls(taken.source) r
            where r.receiver = own_branch() and r.content ? taken.line and r.answered is not null and r.fault = ''
            limit 1;
            perform refuse(3, format('%s在单据 %s 里只剩 %s 未提取，本单有 %s，%s', goods_label(taken.goods), taken.source,
                                     trim_scale(taken.open), trim_scale(taken.quantity),
                                     case when taken.open > 0 then '请减少数量' else '请删除这一行' end), taken.RowGuid);
        end if;
    end loop;
end $$;
