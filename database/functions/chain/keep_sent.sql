-- Somebody has asked for a delivery back and then not taken it back: the shop that it went to may receive it.
create or replace function keep_sent(djbh text) returns void
language plpgsql as $$
begin
    if not exists (select from recalls(djbh) r where r.sender = own_branch())
       or exists (select from chain_lines() c where not c.is_joined) then
        return;
    end if;
    perform lock_document(djbh);
    if exists (select from recalls(djbh) r join ywmxk l on l.djbh = r.djbh and r.content ? l.RowGuid
               where l.is_chonghong <> '是') then
        insert into Chain_Letters (sender, receiver, kind, djbh, content)
        select own_branch(), c.to_fdbs, 'recall', c.djbh, '[]' from cwk c where c.djbh = keep_sent.djbh;
        perform tell_shop(djbh);
    end if;
end $$;
