-- Opens a sheet for counting: its lines, or only those still uncounted, for this workstation. A line that nobody has counted
-- shows the stock of this moment. Of a sheet just made PostgreSQL knows no size yet, and would go through all stock for each
-- of its lines.
create or replace function SBP_PanDian_Input_GetRecords(djbh text, clientid text, pdmx_all text, fdbs text default '', mkbh text default 'A') returns void
language plpgsql set enable_nestloop = off as $$
declare
    sheet constant Base_PanDian_New_hz := open_sheet(djbh, to_count => true);
begin
    update Base_PanDian_New_mx m set (zhmshl, zhmje, chbdj) = (coalesce(s.zhmshl, 0), coalesce(s.zhmje, 0), coalesce(s.chbdj, m.chbdj))
    from Base_PanDian_New_mx l left join stock_to_count(sheet.hw) s on s.spid = l.spid and s.pihao = l.pihao
    where m.djbh = sheet.djbh and m.IsNo_PanDian <> '是' and l.djbh = m.djbh and l.dj_sn = m.dj_sn
      and (m.zhmshl, m.zhmje) is distinct from (coalesce(s.zhmshl, 0), coalesce(s.zhmje, 0));
    delete from temp_PanDian_Input_Records r where r.clientid = SBP_PanDian_Input_GetRecords.clientid and r.djbh = sheet.djbh;
    insert into temp_PanDian_Input_Records (RowGuid, clientid, djbh, dj_sn, spid, hw, pihao, spbh, spmch, zjm, shpgg, shengccj, shpchd, dw,
                                            zhmshl, zhmje, shpshl, shpje, psshl, psje, chbdj, lshj, hshsj, sxrq, baozhiqi, xlh, jwhID, IsNo_PanDian, PanDian_Flag, counted_at)
    select new_guid(), clientid, m.djbh, m.dj_sn, m.spid, m.hw, m.pihao, m.spbh, m.spmch, m.zjm, m.shpgg, m.shengccj, m.shpchd, m.dw,
           m.zhmshl, m.zhmje, m.shpshl, m.shpje, m.psshl, m.psje, m.chbdj, m.lshj, m.hshsj, m.sxrq, m.baozhiqi, m.xlh, m.jwhID, m.IsNo_PanDian, '否', m.counted_at
    from Base_PanDian_New_mx m where m.djbh = sheet.djbh and (pdmx_all = '是' or m.IsNo_PanDian <> '是');
end $$;
