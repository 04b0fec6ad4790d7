-- Whether the window of an open document is still there, at whatever workstation: it holds the document's gzid.
create or replace function document_is_open(gzid text) returns boolean
language sql volatile as $$
    select exists (select from pg_locks l join pg_database d on d.oid = l.database
                   where l.locktype = 'advisory' and d.datname = current_database() and l.objsubid = 2
                     and l.classid = hashtext('dj_gzrec')::oid and l.objid = hashtext(document_is_open.gzid)::oid);
$$;
