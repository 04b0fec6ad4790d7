-- Opens a sheet for posting: its counted lines with their differences, for this workstation alone. What others have
-- typed and not saved yet is among them.
create or replace function SBP_PanDian_Tally_GetRecords(djbh text, clientid text, fdbs text default '',
                                                        mkbh text default 'A') returns void
language plpgsql as $$
declare
    sheet constant Base_PanDian_New_hz := open_sheet(djbh);
begin
    if not is_being_posted(sheet.djbh) then
        perform keep_counts(sheet.djbh), take_looks(sheet.djbh);
    end if;
    delete from temp_PanDian_Tally_Records r where (r.clientid, r.djbh) = (SBP_PanDian_Tally_GetRecords.clientid,
            sheet.djbh);
    insert into temp_PanDian_Tally_Records (RowGuid, clientid, djbh, dj_sn, spid, hw, pihao, spbh, spmch, zjm, shpgg,
                                            shengccj, shpchd, dw, zhmshl, zhmje, shpshl, shpje, psshl, psje, chbdj,
                                            lshj, hshsj, sxrq, baozhiqi, xlh, jwhID, IsNo_PanDian, PanDian_Flag,
                                            counted_by)
    select new_guid(), clientid, m.djbh, m.dj_sn, m.spid, m.hw, b.pihao, m.spbh, m.spmch, m.zjm, m.shpgg, m.shengccj,
           m.shpchd, m.dw, m.shpshl + b.psshl, m.shpje + b.psje, m.shpshl, m.shpje, b.psshl, b.psje, m.chbdj, m.lshj,
           m.hshsj, coalesce(p.sxrq, m.sxrq), coalesce(p.baozhiqi, m.baozhiqi), m.xlh, m.jwhID, m.IsNo_PanDian, '否',
           m.counted_by
    from missing(sheet.djbh, array(select l.spid from looks l where l.djbh = sheet.djbh)) b
    join Base_PanDian_New_mx m on (m.djbh, m.dj_sn) = (sheet.djbh, b.dj_sn)
    left join Store_pihao_pici p on p.GuidPiCi = b.GuidPiCi;
end $$;
