-- Before a saved document is replaced by its changed form: refuses when something has been taken from it. The form has
-- deleted the old rows, but for approvals, whose row goes here.
create or replace function release_document(djbh text, rule S_BillPosting) returns void
language plpgsql as $$
begin
    perform refuse_taken(release_document.djbh);
    if rule.linetb = '' then
        perform check_open(release_document.djbh, rule);
        execute format('delete from %I where djbh = $1', lower(rule.headtb)) using release_document.djbh;
    end if;
end $$;
