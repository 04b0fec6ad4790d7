-- Opens a sheet for counting: its lines, or only those still uncounted, for this workstation. A line that nobody has
-- counted has no count and shows the stock of this moment; each has the batch number and dates of the shelf by now. Of
-- a sheet just made PostgreSQL knows no size yet, and would go through all stock for each of its lines.
create or replace function SBP_PanDian_Input_GetRecords(djbh text, clientid text, pdmx_all text, fdbs text default '',
                                                        mkbh text default 'A') returns void
language plpgsql set enable_nestloop = off set work_mem = '64MB' as $$
declare
    sheet constant Base_PanDian_New_hz := open_sheet(djbh, to_count => true);
    first constant text := new_guid();
begin
    delete from temp_PanDian_Input_Records r where r.clientid = SBP_PanDian_Input_GetRecords.clientid
      and r.djbh = sheet.djbh;
    with b as materialized (select l.dj_sn, l.pihao, l.zhmshl, l.zhmje, l.chbdj from book_of_lines(sheet.djbh) l)
    insert into temp_PanDian_Input_Records (RowGuid, clientid, djbh, dj_sn, spid, hw, pihao, spbh, spmch, zjm, shpgg,
                                            shengccj, shpchd, dw, zhmshl, zhmje, chbdj, shpshl, shpje, psshl, psje,
                                            lshj, hshsj, sxrq, baozhiqi, xlh, jwhID, IsNo_PanDian, PanDian_Flag,
                                            counted_at, counted_by, plh)
    select numbered_guid(first, m.dj_sn), clientid, m.djbh, m.dj_sn, m.spid, m.hw, b.pihao, m.spbh, m.spmch, m.zjm,
           m.shpgg, m.shengccj, m.shpchd, m.dw,
           case when c.yes then m.zhmshl else b.zhmshl end, case when c.yes then m.zhmje else b.zhmje end,
           case when c.yes then m.chbdj else coalesce(b.chbdj, m.chbdj) end,
           case when c.yes then m.shpshl end, m.shpje, m.psshl, m.psje, m.lshj, m.hshsj, coalesce(p.sxrq, m.sxrq),
           coalesce(p.baozhiqi, m.baozhiqi), m.xlh, m.jwhID, m.IsNo_PanDian, '否', m.counted_at, m.counted_by, m.plh
    from Base_PanDian_New_mx m join b using (dj_sn) left join Store_pihao_pici p on p.GuidPiCi = m.GuidPiCi
    cross join lateral (select m.IsNo_PanDian = '是' as yes) c
    where m.djbh = sheet.djbh and (pdmx_all = '是' or m.IsNo_PanDian <> '是');
end $$;
