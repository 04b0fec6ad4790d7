-- Before a saved document is replaced by its changed form: refuses when something has been taken from it. The form has
-- deleted the old rows, but for approvals, whose row goes here.
create or replace function release_document(djbh text, rule S_BillPosting) returns void
language plpgsql as $$
declare
    used boolean;
begin
    perform refuse_taken(release_document.djbh);
    if rule.linetb = '' then
        execute format('select coalesce(max(is_zx), ''否'') = ''是'' from (select to_jsonb(h) ->> ''is_zx'' as is_zx from %I h where djbh = $1) h',
                       lower(rule.headtb)) into used using release_document.djbh;
        if used then
            perform refuse(3, format('单据 %s 已被后续单据提取，不能修改，请先删除后续单据', release_document.djbh));
        end if;
        execute format('delete from %I where djbh = $1', lower(rule.headtb)) using release_document.djbh;
    end if;
end $$;
