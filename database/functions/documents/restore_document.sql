-- What was withdrawn of a document is open again.
create or replace function restore_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := lock_unposted(djbh, '恢复');
begin
    execute format('update %I set is_zx = ''否'' where djbh = $1 and is_zx = ''作废''',
                   lower(kind.headtb)) using restore_document.djbh;
    execute format('update %I set zuofshl = 0, is_zx = ''否'' where djbh = $1 and zuofshl <> 0',
                   lower(kind.linetb)) using restore_document.djbh;
    perform mark_source(restore_document.djbh);
end $$;
