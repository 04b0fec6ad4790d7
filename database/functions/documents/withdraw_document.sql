-- Nobody goes on with a document, until it is restored. What others have taken from it stays.
create or replace function withdraw_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := lock_unposted(djbh, '作废');
begin
    if not exists (select from open_lines(withdraw_document.djbh) o where o.quantity > 0) then
        perform refuse(3, format('单据 %s 已被别人执行、作废或删除，请刷新后重试', withdraw_document.djbh));
    end if;
    perform give_up_rest(withdraw_document.djbh);
    if not exists (select from taken_from(withdraw_document.djbh) t where t.quantity > 0) then
        execute format('update %I set is_zx = ''作废'' where djbh = $1', lower(kind.headtb))
        using withdraw_document.djbh;
    end if;
end $$;
