-- Nobody goes on with a document, until it is restored. What others have taken from it stays.
create or replace function withdraw_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := lock_unposted(djbh, '作废');
    withdrawn integer;
begin
    if partly_taken(withdraw_document.djbh) then
        perform give_up_rest(withdraw_document.djbh);
        return;
    end if;
    execute format('update %I set is_zx = ''作废'' where djbh = $1 and is_zx = ''否''',
                   lower(kind.headtb)) using withdraw_document.djbh;
    get diagnostics withdrawn = row_count;
    if withdrawn = 0 then
        perform refuse(3, format('单据 %s 已被别人执行、作废或删除，请刷新后重试', withdraw_document.djbh));
    end if;
end $$;
