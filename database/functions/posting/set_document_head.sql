-- Writes values into the head of an open document, from where the form copies them.
create or replace function set_document_head(gzid text, head jsonb) returns void
language plpgsql as $$
declare
    field record;
begin
    for field in select f.key, f.value from jsonb_each_text(head) f loop
        update tmp_dj_mast m set fieldvalue = field.value
        where m.gzid = set_document_head.gzid and lower(trim(m.fieldname)) = field.key;
        if not found then
            insert into tmp_dj_mast (gzid, fieldname, fieldvalue, readflag, fieldtype, indjfa)
            values (gzid, field.key, field.value, 'N', '字符', 'N');
        end if;
    end loop;
end $$;
