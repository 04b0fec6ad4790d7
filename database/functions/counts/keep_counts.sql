-- Writes into a sheet what was counted for it at a workstation, or at all of them.
create or replace function keep_counts(djbh text, clientid text default '') returns void
language sql as $$
    update Base_PanDian_New_mx m
    set (zhmshl, zhmje, chbdj, shpshl, shpje, psshl, psje, IsNo_PanDian) =
        (r.zhmshl, r.zhmje, r.chbdj, r.shpshl, round(r.shpje, 2), r.psshl, round(r.psje, 2), r.IsNo_PanDian)
    from temp_PanDian_Input_Records r
    where r.djbh = keep_counts.djbh and r.PanDian_Flag = '是' and keep_counts.clientid in ('', r.clientid) and (m.djbh, m.dj_sn) = (r.djbh, r.dj_sn);
$$;
