-- Whether a document has arrived at the shop that it concerns, and been received there. Empty for those that stay here.
create or replace function document_way(djbh text) returns text
language sql stable as $$
    select coalesce((
        select letter_state(l) || to_char(coalesce(l.answered, l.written), '（MM-DD HH24:MI）')
               || case when exists (select from cwk c where c.djbh = l.djbh and c.is_zx = '是') then '，对方已收货' else '' end
        from Chain_Letters l
        where l.djbh = document_way.djbh and l.kind = 'document' and l.sender = own_branch()
        order by l.serial desc limit 1),
        (select shop_label(u.fdbs) || '还没有接入连锁，接入后自动送达' from untold() u
         where u.djbh = document_way.djbh and not is_elsewhere(u.fdbs)), '');
$$;
