-- The type of a stored document, by its number: of several with one prefix the one whose table has it. Null without
-- any. A settlement that takes another one back is shown like that.
create or replace function document_type(djbh text) returns text
language plpgsql stable as $$
declare
    stored constant text := reversed_document(djbh);
    kind S_BillPosting;
    known boolean;
begin
    for kind in select * from S_BillPosting b where b.djbs = left(document_type.djbh, 3) order by b.djlx loop
        execute format('select exists (select from %I h
                                       where h.djbh = $1
                                         and coalesce(to_jsonb(h) ->> ''djlx'', $2) in ($2, ''''))', lower(kind.headtb))
        into known using stored, kind.djlx;
        if known then
            return coalesce((select d.djlx from djlxfa d where d.djbs = kind.djbs and d.rv_hz_sql <> ''
                             order by d.djlx = kind.djlx desc, d.djlx limit 1), kind.djlx);
        end if;
    end loop;
    return null;
end $$;
