-- Loads the stock of a location into the count sheet that is being made, in place of what was loaded before.
create or replace function SBP_PanDian_New_GetRecords(GuidLock text, InfoSelectWay text, hw text, all_kucun text,
                                                      jwhID text, fdbs text default '',
                                                      mkbh text default 'A') returns void
language plpgsql as $$
begin
    if coalesce(GuidLock, '') = '' or coalesce(hw, '') = '' then
        perform refuse(1, '请先选择盘点货位');
    end if;
    delete from temp_PanDian_New_Records r where r.GuidLock = SBP_PanDian_New_GetRecords.GuidLock;
    insert into temp_PanDian_New_Records (GuidLock, dj_sn, xlh, spid, spbh, spmch, zjm, shpgg, dw, shengccj, shpchd, hw,
                                          jwhID, GuidPiCi, pihao, sxrq, baozhiqi, zhmshl, zhmje, chbdj, lshj, hshsj)
    select SBP_PanDian_New_GetRecords.GuidLock, row_number() over place, row_number() over place, g.spid, g.spbh,
           g.spmch, g.zjm, g.shpgg, g.dw, g.shengccj, g.shpchd,
           SBP_PanDian_New_GetRecords.hw, coalesce(SBP_PanDian_New_GetRecords.jwhID, ''),
           s.GuidPiCi, s.pihao, s.sxrq, s.baozhiqi, s.zhmshl, s.zhmje, s.chbdj, g.lshj, g.hshsj
    from stock_to_count(hw, all_kucun = '是') s join spkfk g using (spid)
    where (all_kucun = '是' or s.zhmshl <> 0) and s.spid in (select c.spid from goods_of_class(InfoSelectWay, jwhID) c)
    window place as (order by g.spmch, s.pihao);
end $$;
