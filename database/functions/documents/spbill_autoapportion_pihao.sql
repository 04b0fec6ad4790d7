-- Fills an open document with what is still open of a source document, each quantity spread over the batches that expire first.
create or replace function SPBill_AutoApportion_pihao(djbh_tiqu text, clientid text, djlx text, djbs text, gzid text,
                                                      fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    source constant S_BillPosting := rule_of(djbh_tiqu);
    known boolean;
    line jsonb;
    rest numeric;
    taken numeric;
    lot record;
    filled jsonb[] := array[]::jsonb[];
begin
    if source.linetb <> '' then
        execute format('select exists (select from %I where djbh = $1)', lower(source.headtb)) into known using djbh_tiqu;
    end if;
    if known is not true then
        perform refuse(2, format('没有单据 %s，请重新提取', djbh_tiqu));
    end if;
    for line, rest in execute format(
            'select to_jsonb(s) as line, o.quantity from %I s join open_lines($1) o on o.line = s.RowGuid
             where s.djbh = $1 and o.quantity > 0 order by s.dj_sn', lower(source.linetb)) using djbh_tiqu loop
        taken := 0;
        for lot in select p.*, b.pihao, b.sxrq, b.baozhiqi, h.hwbh, h.huowname,
                          unit_cost(g.spid, p.place, p.batch) as cost, to_jsonb(g) as goods
                   from pick_batches(rule.takes, line ->> 'spid', '', rest) p
                   join spkfk g on g.spid = line ->> 'spid'
                   left join Store_pihao_pici b on b.GuidPiCi = p.batch
                   left join huoweizl h on h.hw = p.place loop
            if lot.missing > 0 then
                perform refuse(5, format('%s库存不足，还缺 %s%s，请先入库或改用自选批号', goods_label(line ->> 'spid'),
                                         trim_scale(lot.missing), lot.goods ->> 'dw'));
            end if;
            filled := filled || (lot.goods || line || priced(line, lot.goods, lot.quantity, lot.cost, taken) || jsonb_build_object(
                'gzid', gzid, 'clientid', clientid, 'rowguid', new_guid(), 'dj_sn', cardinality(filled) + 1, 'dj_sort', cardinality(filled) + 1,
                'xgdjbh', djbh_tiqu, 'recnum', line -> 'dj_sn', 'xgrowguid', line -> 'rowguid',
                'guidpici', lot.batch, 'pihao', lot.pihao, 'sxrq', lot.sxrq, 'baozhiqi', lot.baozhiqi,
                'hw', lot.place, 'hwbh', lot.hwbh, 'huowname', lot.huowname, 'chbdj', lot.cost));
            taken := taken + lot.quantity;
        end loop;
    end loop;
    if cardinality(filled) = 0 then
        perform refuse(3, format('单据 %s 已全部提取，请选择另一张单据', djbh_tiqu));
    end if;
    perform set_document_lines(gzid, rule, filled);
end $$;
