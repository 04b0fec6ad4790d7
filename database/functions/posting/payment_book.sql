-- The book, by id or code, that somebody chose to pay with. What comes back later goes there unasked, also when the shop
-- has closed it.
create or replace function payment_book(book text) returns text
language plpgsql stable as $$
declare
    account zhbuzl;
begin
    select * into account from zhbuzl z where book in (z.jsfsid, z.jsfsbh) order by z.jsfsid limit 1;
    if not found or not exists (select from usable_books u where u.jsfsid = account.jsfsid) then
        perform refuse(6, format('账簿“%s”不能收付款，请重新选择账簿', coalesce(account.jsfsmch, book)));
    elsif account.kind <> 'prepaid' and not holds_money(account) then
        perform refuse(6, format('“%s”不是资金账簿，请重新选择账簿', account.jsfsmch));
    end if;
    return account.jsfsid;
end $$;
