-- The entry of the ledger that another one takes back, like the sale of what a customer returns. Null when nobody
-- knows.
create or replace function entry_taken_back(entry splsk) returns splsk
language plpgsql stable as $$
declare
    line ywmxk;
    before splsk;
begin
    select * into line from ywmxk l where (l.djbh, l.dj_sn, l.spid) = (entry.djbh, entry.dj_sn, entry.spid);
    if line.chonghRowGuid <> '' then
        select * into line from ywmxk l where l.RowGuid = line.chonghRowGuid;
    elsif found then
        line := origin_line(line.xgRowGuid);
    else
        select m.djbh, r.sale_plh into line.djbh, line.dj_sn
        from retmxls r join retmast m on m.xiaoph = r.sale_xiaoph
        where (r.djbh, r.plh) = (entry.djbh, entry.dj_sn) and r.sale_xiaoph <> '';
    end if;
    select * into before from splsk k where (k.djbh, k.dj_sn, k.spid) = (line.djbh, line.dj_sn, entry.spid)
    order by k.GuidPiCi = entry.GuidPiCi desc, k.plh limit 1;
    return before;
end $$;
