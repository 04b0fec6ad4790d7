-- Whether the receipt of a batch was taken back: it was typed wrong, and says nothing of the next one.
create or replace function taken_back(spid text, receipt text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from ywmxk l where (l.spid, l.GuidPiCi) = (taken_back.spid, receipt)
                     and l.shl > 0 and l.is_chonghong = '是' and (rule_of(l.djbh)).comesin);
end $$;
