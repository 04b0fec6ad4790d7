-- Posts a count sheet as it was looked at: with what has been counted since, it has to be opened again.
create or replace function SBP_PanDian_Tally_pdb(clientid text, djbh text, rq text, bm text, bgy text, username text,
                                                 fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform open_sheet(djbh);
    perform keep_counts(djbh);
    if exists (select from Base_PanDian_New_mx m where m.djbh = SBP_PanDian_Tally_pdb.djbh and m.IsNo_PanDian = '是'
               and not exists (select from temp_PanDian_Tally_Records r
                               where r.clientid = SBP_PanDian_Tally_pdb.clientid and (r.djbh, r.dj_sn, r.shpshl) = (m.djbh, m.dj_sn, m.shpshl))) then
        perform refuse(3, '打开以后又有人录入了盘点数量，请重新打开盘点表核对');
    end if;
    perform post_count(djbh, username, bm, bgy, fdbs, case when rq <> '' then picked_day(rq) end);
    update Base_PanDian_New_hz h set is_zx = '是' where h.djbh = SBP_PanDian_Tally_pdb.djbh;
end $$;
