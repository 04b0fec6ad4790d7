-- What was withdrawn of a document is open again, unless somebody has taken meanwhile what it was about, or taken it back.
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
    perform refuse(3, format('单据 %s 里的%s已被提取、作废或冲红，单据 %s 不能恢复', s.source, goods_label(o.spid),
                             restore_document.djbh))
    from unnest(mark_sources(restore_document.djbh)) s(source) cross join open_lines(s.source) o
    where o.quantity < 0 limit 1;
end $$;
