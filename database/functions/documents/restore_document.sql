-- What was withdrawn of a document is open again.
create or replace function restore_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := rule_of(djbh);
begin
    if kind.movement is distinct from 'none' then
        perform refuse(3, format('单据 %s 没有作废，不用恢复', restore_document.djbh));
    end if;
    perform lock_document(restore_document.djbh);
    execute format('update %I set is_zx = ''否'' where djbh = $1 and is_zx = ''作废''',
                   lower(kind.headtb)) using restore_document.djbh;
    execute format('update %I set zuofshl = 0, is_zx = ''否'' where djbh = $1 and zuofshl <> 0',
                   lower(kind.linetb)) using restore_document.djbh;
    perform mark_source(restore_document.djbh);
end $$;
