-- What is printed on the boxes of a batch. It may have got its right number since a line was written.
create or replace function batch_number(GuidPiCi text, pihao text) returns text
language sql stable as $$
    select coalesce((select b.pihao from Store_pihao_pici b where b.GuidPiCi = batch_number.GuidPiCi), pihao, '');
$$;
