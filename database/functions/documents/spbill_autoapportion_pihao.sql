-- Fills an open document with what is still open of a source document, each quantity spread over the batches that
-- expire first. What goes to a store, or collects several sources, keeps the lines of the others.
create or replace function SPBill_AutoApportion_pihao(djbh_tiqu text, clientid text, djlx text, djbs text, gzid text,
                                                      fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    source constant S_BillPosting := rule_of(djbh_tiqu);
    known boolean;
    line tmp_dj_line;
    part tmp_dj_line;
    source_row jsonb;
    rest numeric;
    taken numeric;
    lot record;
    filled tmp_dj_line[] := array[]::tmp_dj_line[];
    given jsonb;        -- how much of each batch is on the document
    kept integer;
begin
    if source.linetb <> '' then
        execute format('select exists (select from %I where djbh = $1)',
                       lower(source.headtb)) into known using djbh_tiqu;
    end if;
    if known is not true then
        perform refuse(2, format('没有单据 %s，请重新提取', djbh_tiqu));
    end if;
    if rule.collects or rule.partner = 'store' then
        filled := array(select l from unnest(document_lines(gzid, rule)) l where l.xgdjbh is distinct from djbh_tiqu);
    end if;
    given := given_out(rule, filled);
    kept := cardinality(filled);
    for source_row, rest in execute format(
            'select to_jsonb(s) as line, o.quantity from %I s join open_lines($1) o on o.line = s.RowGuid
             where s.djbh = $1 and o.quantity > 0 order by s.dj_sn', lower(source.linetb)) using djbh_tiqu loop
        taken := 0;
        line := jsonb_populate_record(null::tmp_dj_line, source_row);
        for lot in select p.*, b.pihao, b.sxrq, b.baozhiqi, h.hwbh, h.huowname,
                          unit_cost(g.spid, p.place, p.batch) as cost, g as goods
                   from pick_batches(rule.takes, line.spid, '', rest, given => given) p
                   join spkfk g on g.spid = line.spid
                   left join Store_pihao_pici b on b.GuidPiCi = p.batch
                   left join huoweizl h on h.hw = p.place loop
            if lot.missing > 0 then
                perform refuse(5, format('%s库存不足，还缺 %s%s，请先入库%s', goods_label(line.spid),
                                         trim_scale(lot.missing), (lot.goods).dw,
                                         (select format('，或在%s里用“%s”', t.runtitle, m.lctitle)
                                          from menutab m join djlxfa t using (djlx)
                                          where m.functionname = 'dj_tiqu_TQ_' || source.djbs limit 1)));
            end if;
            part := jsonb_populate_record(null::tmp_dj_line, to_jsonb(lot.goods) || source_row);
            part := priced(part, lot.goods, lot.quantity, lot.cost, taken);
            part.clientid := clientid;
            part.RowGuid := new_guid();
            part.xgdjbh := djbh_tiqu;
            part.recnum := line.dj_sn;
            part.xgRowGuid := line.RowGuid;
            part.GuidPiCi := lot.batch;
            part.pihao := lot.pihao;
            part.sxrq := lot.sxrq;
            part.baozhiqi := lot.baozhiqi;
            part.hw := lot.place;
            part.hwbh := lot.hwbh;
            part.huowname := lot.huowname;
            part.chbdj := lot.cost;
            filled := filled || part;
            taken := taken + lot.quantity;
            given := given || jsonb_build_object(lot.batch, line_number(given, lot.batch) + lot.quantity);
        end loop;
    end loop;
    if cardinality(filled) = kept then
        perform refuse(3, format('单据 %s 已全部提取，请选择另一张单据', djbh_tiqu));
    end if;
    filled := renumbered(filled);
    perform set_document_lines(gzid, rule, filled);
end $$;
