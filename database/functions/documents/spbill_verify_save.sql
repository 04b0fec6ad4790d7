-- The last look at an open document before it gets its number. Answers OK or a notice; refuses what can't be posted.
create or replace function SPBill_Verify_Save(
    gzid text, djlx text, djbs text, dwbh text default '', clientid text default '', ZhyID text default '',
    zydengji text default '', fdbs text default '', mkbh text default 'A', djbh_tiqu text default '',
    out strresult text)
language plpgsql stable as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    head constant jsonb := document_head(gzid) || case when dwbh <> '' then jsonb_build_object('dwbh', dwbh)
                                                       else '{}' end;
    lines constant tmp_dj_line[] := signed_lines(gzid, rule);
    verdict record;
    line tmp_dj_line;
    declined boolean;
begin
    if head ->> 'dj_chonghong' = '是' then       -- somebody else may have done it meanwhile: their stock is gone, too
        perform reversed_line(head ->> 'chonghdjbh', l) from unnest(lines) l;
    end if;
    perform check_document(rule, head, lines);
    strresult := 'OK';
    if lower(rule.headtb) = 'gsp_bhgyp_shenpi' then
        perform check_rejects(head, djbh_tiqu);
        declined := head ->> 'gsp_agree_qs' = '否';
        strresult := concat(
            case when declined or djbh_tiqu = '' then -- see hold_unfit
                '这个批号在所有货位停止销售；查明合格的，请在“新修改批次数量”里把质量状态改回“合格”。' end,
            case when declined is not true then
                '审批完成后，请在“报损单”里提取审批单，库存才会减去不合格的数量' end,
            case when declined is not true and rule.djbs <> 'GBD' then
                '；要销毁的，请在报损以前填写“不合格药品销毁审批单”' end);
    end if;
    for verdict in select * from partner_verdict(rule, head, head ->> 'dwbh') order by code desc loop
        if verdict.code = 1 then
            perform refuse(6, verdict.message);
        end if;
        strresult := concat_ws(E'\n', nullif(strresult, 'OK'), verdict.message);
    end loop;
    foreach line in array lines loop        -- those that came from elsewhere haven't been looked at yet
        continue when head ->> 'dj_chonghong' = '是' or coalesce(line.spid, '') = '';
        perform set_config('shop.line', line.RowGuid, true);
        perform SPBill_Verify_GSP_ShangPin(djlx, gzid, head ->> 'dwbh', spid => line.spid, hw => line.hw,
                                           pihao => line.pihao, sxrq => line.sxrq, shl => coalesce(line.shl, 0),
                                           GuidPiCi => line.GuidPiCi);
    end loop;
    perform set_config('shop.line', '', true);
    strresult := coalesce(
        (select v.message || '。' || v.detail
         from goods_leaving(rule, head, lines) g
         cross join stock_verdict(rule.takes, g.spid, g.place, g.batch, g.pihao, g.quantity) v
         where v.code = 0 and (v.refusal <> 0 or exists (select from unnest(lines) l
                                                         where l.spid = g.spid and l.xgdjbh <> ''))
         limit 1), strresult);
end $$;
