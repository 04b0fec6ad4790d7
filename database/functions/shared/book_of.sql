-- The account book that postings know by this kind (zhbuzl.kind).
create or replace function book_of(kind text) returns text
language plpgsql stable as $$
begin
    return (select z.jsfsid from zhbuzl z where z.kind = book_of.kind);
end $$;
