-- Deletes a saved document that only prepares others. What it had taken itself is open again. When others have taken a
-- part of it, that stays, and the rest is given up.
create or replace function delete_document(djbh text) returns void
language plpgsql as $$
declare
    kind constant S_BillPosting := lock_unposted(djbh, '删除');
begin
    if kind.linetb <> '' and partly_taken(delete_document.djbh) then
        perform check_open(delete_document.djbh, kind);
        perform give_up_rest(delete_document.djbh);
    else
        perform check_changeable(delete_document.djbh, kind);
        execute format('delete from %I where djbh = $1', lower(kind.headtb)) using delete_document.djbh;
        if kind.linetb <> '' then
            execute format('delete from %I where djbh = $1', lower(kind.linetb)) using delete_document.djbh;
        end if;
    end if;
    perform tell_shop(delete_document.djbh);
end $$;
