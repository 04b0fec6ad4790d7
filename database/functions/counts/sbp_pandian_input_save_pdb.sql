-- Stores what this workstation has counted since it saved last. Sheets may be counted by several at once: the last
-- count of a line holds, also when it is the same number again. Counts that a posting has taken along already are no
-- reason to refuse.
create or replace function SBP_PanDian_Input_Save_pdb(clientid text, fdbs text default '',
                                                      mkbh text default 'A') returns void
language plpgsql set work_mem = '64MB' as $$
declare
    sheet text;
begin
    for sheet in select distinct r.djbh from temp_PanDian_Input_Records r
    left join Base_PanDian_New_mx m on (m.djbh, m.dj_sn) = (r.djbh, r.dj_sn)
                 where r.clientid = SBP_PanDian_Input_Save_pdb.clientid and r.PanDian_Flag = '是'
                   and r.counted_at > coalesce(m.counted_at, 0) order by 1 loop
        perform open_sheet(sheet, to_count => true);
        perform keep_counts(sheet, clientid);
    end loop;
    update temp_PanDian_Input_Records r set PanDian_Flag = '否'
    where r.clientid = SBP_PanDian_Input_Save_pdb.clientid and r.PanDian_Flag = '是';
end $$;
