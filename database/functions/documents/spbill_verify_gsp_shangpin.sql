-- Quality rules for a finished line, before it is stored. Answers OK or a notice; refuses what the rules forbid.
create or replace function SPBill_Verify_GSP_ShangPin(
    djlxbs text, gzid text, dwbh text default '', clientid text default '', ZhyID text default '',
    zydengji text default '', fdbs text default '', mkbh text default 'A', spid text default '', hw text default '',
    pihao text default '', sxrq text default '', shl numeric default 0, GuidPiCi text default '', hshj numeric default 0,
    out strresult text)
language plpgsql stable as $$
declare
    rule constant S_BillPosting := posting_rule(djlxbs);
    head constant jsonb := document_head(gzid);
    goods spkfk;
    fault text;
    verdict record;
    known text;
    paid numeric;
    notices text[] := array[]::text[];
begin
    select * into goods from spkfk g where g.spid = SPBill_Verify_GSP_ShangPin.spid;
    perform refuse_unusable(array[spid]);
    if rule.partner not in ('', 'own') and dwbh <> '' then
        fault := scope_fault(rule, head, spid, dwbh);
        if fault is not null then
            perform refuse(6, fault);
        end if;
        select * into verdict from partner_verdict(rule, head, dwbh) v where v.code = 1 limit 1;
        if found then
            perform refuse(6, verdict.message);
        end if;
    end if;
    if rule.partner = 'supplier' and not rule.isreturn and rule.movement in ('none', 'receipt') then
        select f.zhjj into paid from spkfjc f where f.spid = SPBill_Verify_GSP_ShangPin.spid and f.zhjj > 0;
        if paid is null and goods.is_gsp = '是' and goods.isno_ShouYing <> '是' then
            perform refuse(6, goods_label(spid) || '是首次采购，还没有首营审批，请先在“首营药品登记”里办理');
        end if;
        notices := array_remove(notices || odd_price(spid, hshj), null);
    end if;
    if rule.takes = 'sale' then
        select * into verdict from stock_verdict('sale', spid, hw, GuidPiCi, pihao, shl) v;
        if verdict.refusal = 6 then
            perform refuse(6, verdict.message || '，' || verdict.detail);
        elsif expired(sxrq) then
            perform refuse(6, format('%s批号 %s 已过有效期（%s），不能销售', goods_label(spid), pihao, sxrq));
        end if;
    end if;
    -- Of a sale it has been told when the batch was chosen.
    if rule.partner in ('supplier', 'store') and expired(sxrq, 180) then
        notices := notices || format('%s批号 %s 有效期至 %s，%s', goods_label(spid), pihao, sxrq,
                                     case when expired(sxrq) then '已过期' else '已是近效期' end);
    end if;
    if rule.comesin and pihao <> '' then
        select b.dangqzht into known from Store_pihao_pici b
        where (b.spid, b.pihao) = (SPBill_Verify_GSP_ShangPin.spid, SPBill_Verify_GSP_ShangPin.pihao)
          and coalesce(b.dangqzht, '') not in ('', '合格') limit 1;
        if found then
            notices := notices || format('%s批号 %s 状态为“%s”，入库以后也不能销售', goods_label(spid), pihao, known);
        end if;
    end if;
    if rule.comesin and pihao <> '' and sxrq <> '' then
        select b.sxrq into known from known_batches b
        where (b.spid, b.pihao) = (SPBill_Verify_GSP_ShangPin.spid, SPBill_Verify_GSP_ShangPin.pihao) and b.sxrq <> ''
          and not taken_back(b.spid, b.pici_from)
        order by expiry_day(b.sxrq) = expiry_day(SPBill_Verify_GSP_ShangPin.sxrq) desc, b.rq desc limit 1;
        if found and expiry_day(known) <> expiry_day(sxrq) then
            notices := notices || format('%s批号 %s 以前登记的有效期至是 %s，这次是 %s，请核对包装', goods_label(spid), pihao, known,
                                         sxrq);
        end if;
    end if;
    strresult := coalesce(nullif(array_to_string(notices, E'\n'), ''), 'OK');
end $$;
