-- What a piece of a batch cost when it came, whatever average its place has made of that.
create or replace function own_cost(spid text, hw text, GuidPiCi text) returns numeric
language plpgsql stable as $$
begin
    return coalesce((select b.gebjj from Store_pihao_pici b where b.GuidPiCi = own_cost.GuidPiCi), unit_cost(spid, hw));
end $$;
