-- What the journal of a book charged and settled by partner since the last closing, up to a day.
create or replace function open_debts(book text, day text) returns table (dwbh text, charged numeric, settled numeric)
language sql stable as $$
    select j.dwbh, sum(j.zengjje), sum(j.jiansje) from zhbuzhye j join zhbuzl z using (jsfsid)
    where z.jsfsbh = book and j.yjzh = '否' and j.rq <= day group by j.dwbh;
$$;
