-- Refuses to replace a saved document that others have taken from, reviewed, withdrawn or deleted while it was being changed.
create or replace function check_changeable(djbh text, rule S_BillPosting) returns void
language plpgsql as $$
declare
    is_open boolean;
begin
    perform lock_document(djbh);
    perform refuse_taken(djbh);
    execute format('select coalesce(h.is_zx, '''') in (''否'', '''') and coalesce(to_jsonb(h) ->> ''shenhe'', '''') <> ''是'' from %I h where h.djbh = $1',
                   lower(rule.headtb)) into is_open using djbh;
    if is_open is distinct from true then
        perform refuse(3, format('单据 %s 已被别人审核、执行或作废，不能修改，需要时请保存草稿', djbh));
    end if;
end $$;
