-- Judges a typed cell of a document line: enough stock for what the document takes out altogether, no more than the
-- source document still has, and a price that the place allows. Always one row: code 0 warns, 1 refuses, 2 has nothing
-- to say.
create or replace function SPBill_Verify_BillField(
    djlxbs text, fieldname text, dzyid text, gzid text default '', dj_sn integer default 0, spid text default '',
    hw text default '', pihao text default '', shl numeric default 0, hshj numeric default 0, chbdj numeric default 0,
    shlv numeric default 0, xgdjbh text default '', recnum integer default 0, GuidPiCi text default '',
    baosshl numeric default 0, diaorsl numeric default 0, diaocsl numeric default 0, xgRowGuid text default '')
returns table (message text, detail text, code integer)
language plpgsql stable as $$
declare
    rule constant S_BillPosting := posting_rule(djlxbs);
    wanted constant numeric := case rule.shlfld when 'baosshl' then baosshl when 'diaorsl' then diaorsl
                                    when 'diaocsl' then diaocsl else shl end;
    leaves constant boolean := rule.takes <> '' and wanted * case when rule.shlfld = 'shl' then 1
                                                                  else rule.sign end > 0;
    source constant text := source_line(xgdjbh, recnum, xgRowGuid);
    others tmp_dj_line[];
    rest numeric;
    same numeric;
begin
    if wanted < 0 and counts_up(rule) then
        return query select '数量不能小于零', '', 1;
        return;
    end if;
    if fieldname = 'hshj' and rule.partner = 'customer' and rule.movement <> 'price' and not rule.isreturn
      and too_cheap(spid, hw, hshj) <> '' then
        return query select too_cheap(spid, hw, hshj), '', 1;
        return;
    end if;
    if xgdjbh <> '' or leaves then
        others := array(select l from unnest(document_lines(gzid, rule, spid)) l
                        where l.dj_sn <> SPBill_Verify_BillField.dj_sn);
    end if;
    if xgdjbh <> '' then
        select o.quantity into rest from open_lines(xgdjbh, document_head(gzid) ->> 'djbh') o where o.line = source;
        select coalesce(sum(taken_by(rule, l)), 0) into same from unnest(others) l
        where l.xgRowGuid = source;
        if same + wanted > rest then
            return query select format('%s在单据 %s 里只剩 %s 未提取，', goods_label(spid), xgdjbh, trim_scale(rest - same)),
                                '请减少数量', 1;
            return;
        end if;
    end if;
    if leaves then
        select coalesce(sum(abs(line_value(l, rule.shlfld))), 0) into same from unnest(others) l
        where coalesce(l.hw, '') = SPBill_Verify_BillField.hw
          and case when SPBill_Verify_BillField.GuidPiCi <> '' then l.GuidPiCi = SPBill_Verify_BillField.GuidPiCi
                   else coalesce(l.pihao, '') = SPBill_Verify_BillField.pihao end;
        return query select v.message || case when v.detail <> '' then '，' else '' end, v.detail, v.code
        from stock_verdict(rule.takes, spid, hw, GuidPiCi, pihao, same + wanted) v
        where v.refusal <> 0;       -- what expires soon is told with the goods or the finished line
        if found then
            return;
        end if;
    end if;
    return query select '', '', 2;
end $$;
