-- Stores a new count sheet with the lines that were loaded, in the order of their dj_sn.
create or replace function SBP_PanDian_New_SaveRecords(
    GuidLock text, rq text, bm text, bgy text, hw text, huowname text, all_kucun text, jwhID text, jwhCode text,
    jwhName text, username text, fdbs text default '', mkbh text default 'A', out djbh_new text)
language plpgsql as $$
begin
    perform pg_advisory_xact_lock(hashtext('count ' || GuidLock));
    select h.djbh into djbh_new from Base_PanDian_New_hz h
    where h.GuidLock = SBP_PanDian_New_SaveRecords.GuidLock limit 1;
    if found then
        return;
    end if;
    if not exists (select from temp_PanDian_New_Records r where r.GuidLock = SBP_PanDian_New_SaveRecords.GuidLock) then
        perform refuse(1, '盘点表没有明细，请先生成盘点数据');
    end if;
    djbh_new := next_number('CPD');
    insert into Base_PanDian_New_hz (djbh, rq, bm, bgy, hw, huowname, all_kucun, jwhID, jwhCode, jwhName, is_zx,
                                     GuidLock, username, fdbs)
    values (djbh_new, rq, bm, bgy, hw, huowname, all_kucun, jwhID, jwhCode, jwhName, '否', GuidLock, username, fdbs);
    insert into Base_PanDian_New_mx (djbh, dj_sn, xlh, spid, spbh, spmch, zjm, shpgg, dw, shengccj, shpchd, hw, jwhID,
                                     GuidPiCi, pihao, sxrq, baozhiqi, zhmshl, zhmje, chbdj, lshj, hshsj, IsNo_PanDian)
    select djbh_new, row_number() over (order by r.dj_sn, r.RowID), r.xlh, r.spid, r.spbh, r.spmch, r.zjm, r.shpgg,
           r.dw, r.shengccj, r.shpchd, r.hw, r.jwhID, r.GuidPiCi, r.pihao, r.sxrq, r.baozhiqi, r.zhmshl, r.zhmje,
           r.chbdj, r.lshj, r.hshsj, '否'
    from temp_PanDian_New_Records r where r.GuidLock = SBP_PanDian_New_SaveRecords.GuidLock;
end $$;
