-- The entry of the ledger by which the boxes of a line came in that leave again: that of the line which is reversed, or
-- the receipt of their batch. Null when another shop has it.
create or replace function came_in(line tmp_dj_line) returns splsk
language plpgsql stable as $$
declare
    entry splsk;
begin
    if line.chonghRowGuid <> '' then
        select k.* into entry from ywmxk y join splsk k using (djbh, dj_sn, spid) where y.RowGuid = line.chonghRowGuid;
    else
        select k.* into entry
        from known_batches b join splsk k on (k.spid, k.GuidPiCi) = (b.spid, b.pici_from) and k.rkshl > 0
        where b.GuidPiCi = line.GuidPiCi order by k.plh limit 1;
    end if;
    return entry;
end $$;
