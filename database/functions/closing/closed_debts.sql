-- What the rows of a closing charged and settled in a book, by partner.
create or replace function closed_debts(kind text, jzhh text) returns table (dwbh text, charged numeric,
        settled numeric)
language sql stable as $$
    select j.dwbh, sum(j.zengjje), sum(j.jiansje) from zhbuzhye j join zhbuzl z using (jsfsid)
    where z.kind = closed_debts.kind and j.jzhh = closed_debts.jzhh and j.yjzh = '是' group by j.dwbh;
$$;
