-- Quality rules for a finished line, before it is stored. Answers OK or a notice; refuses what the rules forbid.
create or replace function SPBill_Verify_GSP_ShangPin(
    djlxbs text, gzid text, dwbh text default '', clientid text default '', ZhyID text default '',
    zydengji text default '', fdbs text default '', mkbh text default 'A', spid text default '', hw text default '',
    pihao text default '', sxrq text default '', shl numeric default 0, GuidPiCi text default '', out strresult text)
language plpgsql stable as $$
declare
    rule constant S_BillPosting := posting_rule(djlxbs);
    goods spkfk;
    fault text;
    verdict record;
begin
    select * into goods from spkfk g where g.spid = SPBill_Verify_GSP_ShangPin.spid;
    perform refuse_unusable(array[spid]);
    if rule.partner not in ('', 'own') and dwbh <> '' then
        fault := scope_fault(rule, spid, dwbh);
        if fault is not null then
            perform refuse(6, fault);
        end if;
        select * into verdict from partner_verdict(dwbh) v where v.code = 1 limit 1;
        if found then
            perform refuse(6, verdict.message);
        end if;
    end if;
    if rule.partner = 'supplier' and not rule.isreturn and rule.movement in ('none', 'receipt') and goods.is_gsp = '是'
      and goods.isno_ShouYing <> '是'
       and not exists (select from spkfjc f where f.spid = SPBill_Verify_GSP_ShangPin.spid and f.zhjj > 0) then
        perform refuse(6, goods_label(spid) || '是首次采购，还没有首营审批，请先办理首营药品审批');
    end if;
    strresult := 'OK';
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
        strresult := format('%s批号 %s 有效期至 %s，已是近效期', goods_label(spid), pihao, sxrq);
    end if;
end $$;
