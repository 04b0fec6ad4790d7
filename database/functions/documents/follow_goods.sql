-- What an open document has taken over from another one, from first_line on, means the boxes as they are by now: they may
-- have got their right number, or been carried elsewhere. Those that stand ready to leave go first, then those where the
-- other paper says, then the rest of the same receipt. Of a line that has lost a part of its boxes the others are taken, and
-- the answer says so: that part stays open on the other paper. A line without any stays as it was, for the save to refuse.
-- A saved document that is changed is_same: it keeps its lines, only numbers and dates are corrected.
create or replace function follow_goods(gzid text, djlx text, first_line integer, is_same boolean) returns text
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    follows constant boolean := not is_same and rule.takes in ('back', 'sale', 'stock')
        and rule.movement not in ('move', 'loss');
    ready constant text := case when rule.isreturn or rule.expiredtoo then '退货区' else '发货区' end;
    lines constant tmp_dj_line[] := document_lines(gzid, rule);
    given jsonb := given_out(rule, array(select l from unnest(lines) l where l.dj_sn < first_line));
    line tmp_dj_line;
    part tmp_dj_line;
    shared tmp_dj_line[];
    lot record;
    wanted numeric;
    missing numeric;
    lacking text[] := array[]::text[];
    followed tmp_dj_line[] := array[]::tmp_dj_line[];
begin
    foreach line in array lines loop
        if line.dj_sn < first_line or coalesce(line.GuidPiCi, '') = '' then
            followed := followed || line;
            continue;
        end if;
        wanted := line_value(line, rule.shlfld);
        missing := wanted;
        for lot in select b.GuidPiCi, h.hw, h.hwbh, h.huowname, b.shl - line_number(given, b.GuidPiCi) as shl
                   from same_boxes(line.GuidPiCi) b join huoweizl h on h.hw = b.hw
                   where follows and missing > 0 and (rule.takes <> 'sale' or b.state in ('合格', '在发货区'))
                   order by line.xgdjbh <> '' and h.hwlx = ready desc, b.GuidPiCi = line.GuidPiCi desc,
                            b.shl >= missing desc, b.shl desc, b.GuidPiCi loop
            continue when lot.shl <= 0;
            part := line;
            if lot.shl < missing then
                shared := share_line(line, lot.shl / missing);
                part := shared[1];
                line := shared[2];
                line.msfx_TraceCode := left(line.msfx_TraceCode, 0); -- nobody has said which piece is in which
            end if;
            part := of_batch(part, lot.GuidPiCi);
            part.hw := lot.hw;
            part.hwbh := lot.hwbh;
            part.huowname := lot.huowname;
            followed := followed || part;
            given := given || jsonb_build_object(lot.GuidPiCi, line_number(given, lot.GuidPiCi) + least(lot.shl, missing));
            missing := greatest(missing - lot.shl, 0);
            exit when missing = 0;
        end loop;
        if missing between 0.01 and wanted - 0.01 and line.xgdjbh <> '' then
            lacking := lacking || (select format('%s批号 %s 只剩 %s%s，还有 %s%s没有提取', goods_label(g.spid), line.pihao,
                                                 trim_scale(wanted - missing), g.dw, trim_scale(missing), g.dw)
                                   from spkfk g where g.spid = line.spid);
        elsif missing <> 0 or not follows then
            followed := followed || of_batch(line, line.GuidPiCi);
        end if;
    end loop;
    if cardinality(followed) > cardinality(lines) then
        followed := renumbered(followed);
    end if;
    if followed <> lines then
        perform set_document_lines(gzid, rule, followed);
    end if;
    return array_to_string(lacking, E'\n');
end $$;
