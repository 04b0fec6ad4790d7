-- The goods that somebody means by a whole code or barcode.
create or replace function goods_of_code(code text) returns text[]
language plpgsql stable as $$
begin
    return array(select g.spid from spkfk g
                 where g.beactive = '是' and code <> '' and (g.spbh = upper(code) and g.spbh <> '' or g.sptm = code));
end $$;
