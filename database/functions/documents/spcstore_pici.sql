-- Turns a supplier's bill from the drug-trace list into lines of the open document, one a goods and batch, with the
-- trace codes. Goods that are there already, without a batch, are what was ordered: they come at their price, and what is
-- missing stays in a line of its own. Of a batch that is there only the codes are new. What a document has taken of the
-- bill already stays there.
create or replace function SPCStore_pici(bill_code text, gzid text, djlx text, djbs text, clientid text,
                                         fdbs text default '', mkbh text default 'A',
                                         from_ref_user_id text default '') returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlx);
    lines tmp_dj_line[] := document_lines(gzid, rule);
    line tmp_dj_line;
    number integer := coalesce((select max(l.dj_sn) from unnest(lines) l), 0);
    place record;
    unknown text;
    drug record;
    isfilled boolean := false;
    taker text;
    shared tmp_dj_line[];
    rest numeric;
    i integer;
begin
    select string_agg(distinct coalesce(nullif(d.prod_name, ''), d.drug_ent_base_info_id), '、') into unknown
    from msfx_temp_lsyd_listupout_detail d
    where d.clientid = SPCStore_pici.clientid and d.bill_code = SPCStore_pici.bill_code
      and not exists (select from spkfk g where g.drug_ent_base_info_id = d.drug_ent_base_info_id and g.beactive = '是');
    if unknown is not null then
        perform refuse(2, format('随货单里的“%s”还没有对码，请在“提取追溯平台单据”里选中这张单据，点“码上放心药品对码”', unknown));
    end if;
    select h.hw, h.hwbh, h.huowname into place from huoweizl h where h.hw = document_head(gzid) ->> 'hw';
    for drug in
        select g.goods, d.produce_batch_no,
               concat_ws('|', from_ref_user_id, min(d.bill_code), min(d.drug_ent_base_info_id), d.produce_batch_no) as origin,
               max(d.produce_date) as produce_date,
               max(d.valid_end_date) as valid_end_date,
               sum(coalesce(nullif(trim(d.least_pkg_amount), '')::numeric, 0)) as quantity,
               string_agg(rtrim(d.code, ','), ',') as codes
        from msfx_temp_lsyd_listupout_detail d
        join lateral (select s as goods from spkfk s where s.drug_ent_base_info_id = d.drug_ent_base_info_id
                      and s.beactive = '是' order by s.spid limit 1) g on true
        where d.clientid = SPCStore_pici.clientid and d.bill_code = SPCStore_pici.bill_code
        group by g.goods, d.produce_batch_no order by min(d.prod_seq_no) loop
        taker := case when exists (select from unnest(lines) l where l.origin = drug.origin) then '本单'
                      else '单据 ' || origin_taken_by(drug.origin, document_head(gzid) ->> 'djbh') end;
        continue when taker <> '';
        rest := drug.quantity;
        for i in select n from generate_subscripts(lines, 1) n
                 order by (lines[n]).pihao = drug.produce_batch_no desc, n loop
            continue when rest = 0 or lines[i].spid <> (drug.goods).spid or lines[i].origin <> ''
                          or lines[i].pihao not in ('', drug.produce_batch_no);
            if lines[i].pihao <> '' then
                rest := 0;      -- somebody has counted them
            elsif lines[i].shl > rest then
                shared := share_line(lines[i], rest / lines[i].shl);
                number := number + 1;
                shared[2].dj_sn := number;
                shared[2].dj_sort := cardinality(lines) + 1;
                lines := lines || shared[2];
                lines[i] := shared[1];
                rest := 0;
            else
                rest := rest - lines[i].shl;
            end if;
            lines[i].origin := drug.origin;
        end loop;
        if rest > 0 then
            number := number + 1;
            line := jsonb_populate_record(null::tmp_dj_line, to_jsonb(drug.goods));
            line.hshj := (drug.goods).hshjj;
            line := priced(line, drug.goods, rest, 0);
            line.clientid := clientid;
            line.RowGuid := new_guid();
            line.dj_sn := number;
            line.dj_sort := cardinality(lines) + 1;
            line.ddshl := rest;
            line.hw := place.hw;
            line.hwbh := place.hwbh;
            line.huowname := place.huowname;
            line.gsp_check := '未检';
            line.pihao := '';
            line.origin := drug.origin;
            lines := lines || line;
        end if;
        for i in 1 .. cardinality(lines) loop
            continue when lines[i].origin is distinct from drug.origin;
            if lines[i].pihao = '' then
                lines[i].pihao := drug.produce_batch_no;
                lines[i].baozhiqi := left(drug.produce_date, 10);
                lines[i].sxrq := left(drug.valid_end_date, 10);
                lines[i].dhshl := lines[i].shl;
            end if;
            lines[i].msfx_TraceCode := drug.codes;
            drug.codes := '';
        end loop;
        isfilled := true;
    end loop;
    if not isfilled then
        perform refuse(3, format('随货单 %s %s', bill_code, coalesce('已由' || taker || '提取', '没有药品')));
    end if;
    perform set_document_lines(gzid, rule, lines);
    delete from msfx_temp_lsyd_listupout_detail d where d.clientid = SPCStore_pici.clientid;
end $$;
