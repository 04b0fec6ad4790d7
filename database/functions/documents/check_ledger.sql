-- Refuses a posted document whose lines the ledger doesn't have, each once. chonghdjbh: only those of that reversal.
create or replace function check_ledger(djbh text, chonghdjbh text default '') returns void
language plpgsql as $$
begin
    if exists (select from ywmxk l left join splsk s on (s.djbh, s.dj_sn, s.spid) = (l.djbh, l.dj_sn, l.spid)
               where l.djbh = check_ledger.djbh and coalesce(l.chonghdjbh, '') = check_ledger.chonghdjbh
               group by l.dj_sn having count(s.plh) <> 1) then
        perform refuse(4, 'splsk没有检测到单据编号，单据没有保存，请再保存一次；仍不成功请保存草稿并与管理员联系');
    end if;
end $$;
