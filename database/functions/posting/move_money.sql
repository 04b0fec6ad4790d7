-- Adds to or takes from an account book, named by its id, its code or its kind. The journal row has no balance yet:
-- it gets one at the commit (number_journal), so that nobody holds a book while a bill is being posted.
create or replace function move_money(book text, djbh text, zengjje numeric default 0, jiansje numeric default 0,
                                      dwbh text default '', zhy text default '', ywy text default '',
                                      bm text default '', zph text default '', beizhu text default '') returns void
language plpgsql as $$
#variable_conflict use_column
declare
    id text;
begin
    if coalesce(move_money.zengjje, 0) = 0 and coalesce(move_money.jiansje, 0) = 0 then
        return;
    end if;
    select z.jsfsid into id from zhbuzl z where book in (z.jsfsid, z.jsfsbh, z.kind) order by z.jsfsid limit 1;
    if id is null then
        perform refuse(2, format('没有编号为“%s”的账簿，请先在“帐薄资料”里建立', book));
    end if;
    insert into zhbuzhye as j (jsfsid, djbh, dwbh, jzhh, yjzh, yishj, rq, zhy, ywy, bm, zph, beizhu, zengjje, jiansje,
                               jcje)
    values (id, move_money.djbh, coalesce(move_money.dwbh, ''), last_closing(), '否', '否',
            booking_day(), move_money.zhy, move_money.ywy, move_money.bm, move_money.zph,
            move_money.beizhu, coalesce(move_money.zengjje, 0), coalesce(move_money.jiansje, 0), null)
    on conflict (djbh, jsfsid, dwbh) where plh is null
    do update set zengjje = j.zengjje + excluded.zengjje, jiansje = j.jiansje + excluded.jiansje;
end $$;
