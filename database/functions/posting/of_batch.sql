-- A line that takes goods out of a batch, or brings them back, says what is printed on them. The batch may have got its
-- right number and dates since the paper was written that the line comes from.
create or replace function of_batch(line tmp_dj_line, GuidPiCi text) returns tmp_dj_line
language plpgsql stable as $$
declare
    batch Store_pihao_pici;
begin
    select * into batch from Store_pihao_pici b where b.GuidPiCi = of_batch.GuidPiCi;
    if found then
        line.GuidPiCi := batch.GuidPiCi;
        line.pihao := batch.pihao;
        line.sxrq := batch.sxrq;
        line.baozhiqi := batch.baozhiqi;
    end if;
    return line;
end $$;
