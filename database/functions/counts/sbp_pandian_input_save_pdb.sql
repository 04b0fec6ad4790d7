-- Stores what this workstation has counted since it saved last. Sheets may be counted by several at once: the last count
-- of a line holds.
create or replace function SBP_PanDian_Input_Save_pdb(clientid text, fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
declare
    sheet text;
begin
    for sheet in select distinct r.djbh from temp_PanDian_Input_Records r
                 where r.clientid = SBP_PanDian_Input_Save_pdb.clientid and r.PanDian_Flag = '是' order by 1 loop
        perform open_sheet(sheet);
    end loop;
    update Base_PanDian_New_mx m
    set (zhmshl, zhmje, chbdj, shpshl, shpje, psshl, psje, IsNo_PanDian) =
        (r.zhmshl, r.zhmje, r.chbdj, r.shpshl, round(r.shpje, 2), r.psshl, round(r.psje, 2), r.IsNo_PanDian)
    from temp_PanDian_Input_Records r
    where r.clientid = SBP_PanDian_Input_Save_pdb.clientid and r.PanDian_Flag = '是' and (m.djbh, m.dj_sn) = (r.djbh, r.dj_sn);
    update temp_PanDian_Input_Records r set PanDian_Flag = '否' where r.clientid = SBP_PanDian_Input_Save_pdb.clientid and r.PanDian_Flag = '是';
end $$;
