-- Deletes a withdrawn document for good, from wherever its type keeps it.
create or replace function remove_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := lock_unposted(djbh, '删除');
    gone integer;
begin
    perform refuse_taken(remove_document.djbh);
    execute format('delete from %I where djbh = $1 and is_zx = ''作废''', lower(kind.headtb)) using remove_document.djbh;
    get diagnostics gone = row_count;
    if gone = 0 then
        perform refuse(3, format('单据 %s 没有作废，不能永久删除', remove_document.djbh));
    end if;
    if kind.linetb <> '' then
        execute format('delete from %I where djbh = $1', lower(kind.linetb)) using remove_document.djbh;
    end if;
    perform tell_shop(remove_document.djbh);
end $$;
