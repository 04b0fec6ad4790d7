-- The goods of a bill that has waited ask for what they do today: an identity, trace codes, not too many at once.
create or replace function renew_till_lines(lshh text) returns void
language plpgsql as $$
begin
    update tmp_pos_mxls l
    set gsp_yshshx = coalesce(g.gsp_yshshx, ''), MaxSaleVolume = coalesce(g.MaxSaleVolume, 0),
        msfx_IsNo_HintTraceCode = coalesce(g.msfx_IsNo_HintTraceCode, '否'),
        msfx_ProductCode = coalesce(g.msfx_ProductCode, ''),
        drug_ent_base_info_id = coalesce(g.drug_ent_base_info_id, '')
    from spkfk g
    where l.lshh = renew_till_lines.lshh and g.spid = l.spid;
end $$;
