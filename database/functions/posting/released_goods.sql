-- The goods that a document carries out of the places where somebody has judged that they aren't to be sold, or that its
-- inspection has sent there and it puts elsewhere: with that they are for sale again, or soon. Whoever judges goods reads
-- this and signs; then the head says it as released. Null when there are none.
create or replace function released_goods(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns text
language plpgsql stable as $$
declare
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
begin
    if rule.movement <> 'move' and (reversal or rule.movement not in ('issue', 'arrive')) then
        return null;
    end if;
    return (select '恢复销售要由质量管理人员授权：'
                   || string_agg(format('%s批号 %s，%s%s，从%s到%s', goods_label(l.spid), l.pihao, trim_scale(abs(l.shl)),
                                        g.dw, a.huowname, b.huowname), '；' order by l.dj_sn)
            from unnest(lines) l
            join spkfk g on g.spid = l.spid
            left join jxdjmx s on s.RowGuid = l.xgRowGuid and leaving(rule, l) < 0
            join places a on a.hw = case when rule.movement <> 'move' then s.hw
                                         when reversal then head ->> 'drhw' else head ->> 'dchw' end
            join places b on b.hw = case when rule.movement <> 'move' then l.hw
                                         when reversal then head ->> 'dchw' else head ->> 'drhw' end
            where a.judged and not b.judged);
end $$;
