-- What speaks against a partner as soon as it is picked, with the goods that the document has by then: holdup 1 refuses
-- it, 0 only tells. No row = nothing. A new drug knows its supplier by name only; a new firm brings its own papers.
create or replace function SPBill_Verify_GSP_DanWei(djlxbs text, gzid text, fieldname text, dwbh text)
returns table (holdup integer, caption text, PromptMessage text)
language plpgsql stable as $$
declare
    rule constant S_BillPosting := posting_rule(djlxbs);
    head constant jsonb := document_head(gzid);
    partner constant text := case when dwbh <> '' or head ? 'yyzzyxq' then dwbh
                                  else (select m.dwbh from mchk m where m.dwmch = head ->> 'dwmch' and m.beactive = '是'
                                        limit 1) end;
begin
    return query
    select v.code, case v.code when 1 then '证照过期：' else '证照提示：' end, v.message
    from partner_verdict(rule, head, partner) v
    union all
    select 1, '经营范围：', f.fault
    from (select distinct l.spid from unnest(document_lines(gzid, rule)) l) g
    cross join lateral scope_fault(rule, head, g.spid, partner) f(fault) where f.fault is not null;
end $$;
