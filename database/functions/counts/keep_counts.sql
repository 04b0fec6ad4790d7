-- Writes into a sheet what was counted for it at a workstation, or at all of them. The last count of a line holds,
-- whoever saves first.
create or replace function keep_counts(djbh text, clientid text default '') returns void
language sql as $$
    update Base_PanDian_New_mx m
    set (zhmshl, zhmje, chbdj, shpshl, shpje, psshl, psje, IsNo_PanDian, counted_at, counted_by, plh) =
        (r.zhmshl, r.zhmje, r.chbdj, coalesce(r.shpshl, 0), r.shpje, r.psshl, r.psje, r.IsNo_PanDian, r.counted_at,
         r.counted_by, r.plh)
    from (select distinct on (t.dj_sn) t.* from temp_PanDian_Input_Records t
          where t.djbh = keep_counts.djbh and t.PanDian_Flag = '是' and keep_counts.clientid in ('', t.clientid)
          order by t.dj_sn, t.counted_at desc) r
    where (m.djbh, m.dj_sn) = (r.djbh, r.dj_sn) and r.counted_at > m.counted_at;
$$;
