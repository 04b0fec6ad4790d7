-- Deletes a saved document that only prepares others, as long as none has taken from it. What it had taken itself is open again.
create or replace function delete_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := rule_of(djbh);
begin
    if kind.movement is distinct from 'none' then
        perform refuse(6, format('单据 %s 已记账，不能删除', delete_document.djbh));
    end if;
    perform check_changeable(delete_document.djbh, kind);
    execute format('delete from %I where djbh = $1', lower(kind.headtb)) using delete_document.djbh;
    if kind.linetb <> '' then
        execute format('delete from %I where djbh = $1', lower(kind.linetb)) using delete_document.djbh;
    end if;
end $$;
