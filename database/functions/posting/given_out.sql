-- How much of each batch the lines of a document take out, for pick_batches.
create or replace function given_out(rule S_BillPosting, lines tmp_dj_line[]) returns jsonb
language plpgsql immutable as $$
begin
    return coalesce((select jsonb_object_agg(b.batch, b.quantity)
                     from (select l.GuidPiCi as batch, sum(leaving(rule, l)) as quantity from unnest(lines) l
                           where l.GuidPiCi <> '' group by 1) b), '{}');
end $$;
