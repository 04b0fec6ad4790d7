-- A trace code that was scanned goes to the first line of its drug that has fewer codes than packs. Gives the drug's
-- name. A drug of the bill that no code can be told by may be the one that was scanned: then it says where it is
-- matched. What the platform knows of the code tells drug and batch; without it the beginning of the code tells the
-- drug.
create or replace function take_trace_code(lshh text, code text, known text default '') returns text
language plpgsql as $$
declare
    detail constant jsonb := cast(nullif(known, '') as jsonb) #> '{code_full_info_dto,0}';
    drug constant text := detail #>> '{drug_ent_base_d_t_o,drug_ent_base_info_id}';
    batch constant text := detail #>> '{code_produce_info_d_t_o,produce_info_list,produce_info_dto,0,batch_no}';
    name constant text := detail #>> '{drug_ent_base_d_t_o,physic_name}';
    product constant text := left(code, case when code ~ '^(89|82)' then 8 when code ~ '^1' then 6 else 7 end);
    unmatched constant text := (select string_agg(distinct l.spmch, '、') from tmp_pos_mxls l join spkfk g using (spid)
                                where l.lshh = take_trace_code.lshh and concat(l.msfx_ProductCode,
                                        l.drug_ent_base_info_id) = '' and g.pizhwh <> ''
                                  and not exists (select from spkfk k
                                                  where k.msfx_ProductCode = product
                                                    or k.drug_ent_base_info_id = drug));
    line tmp_pos_mxls;
begin
    if length(code) <> 20 then
        perform refuse(1, '请扫描20位追溯码');
    end if;
    perform from tmp_pos_mast m where m.lshh = take_trace_code.lshh for update;
    if not exists (select from tmp_pos_mxls l where l.lshh = take_trace_code.lshh
                   and case when drug is null then l.msfx_ProductCode = product
                            else l.drug_ent_base_info_id = drug end) then
        perform refuse(2, coalesce('商品--<' || name || '-->不在收费单中,不能扫码,请核对！', '此商品不在划价单中,不能扫码,请核对！')
                          || coalesce(E'\n' || unmatched || '还没有对码，请先在“获取追溯码资源码”里匹配', ''));
    end if;
    select l.* into line from tmp_pos_mxls l
    where l.lshh = take_trace_code.lshh
      and case when drug is null then l.msfx_ProductCode = product
               else l.drug_ent_base_info_id = drug and strpos(l.pihao, coalesce(batch, '')) > 0 end
      and regexp_count(l.msfx_TraceCode, ',') < greatest(ceil(l.shl), 1)
    order by l.plh limit 1;
    if not found then
        perform refuse(3, '此商品已经完成追溯码扫码或者销售无此批次,请检查！');
    elsif exists (select from tmp_pos_mxls l where l.lshh = take_trace_code.lshh
                  and strpos(upper(l.msfx_TraceCode), upper(code)) > 0) then
        perform refuse(3, '此商品已扫码,请更换！');
    end if;
    update tmp_pos_mxls l set msfx_TraceCode = l.msfx_TraceCode || ',' || code where l.RowID = line.RowID;
    return line.spmch;
end $$;
