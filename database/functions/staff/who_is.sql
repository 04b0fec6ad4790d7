-- Whom a document or bill means by a name. Several people may have the same: then it takes the id, too, which counts
-- only beside the name that it belongs to. Empty when nobody can tell.
create or replace function who_is(name text, id text) returns text
language plpgsql stable as $$
begin
    return coalesce((select z.ZhyID from S_Info_ZhiYuan z where z.ZhyID = id and z.ZhyName = name),
                    (select min(z.ZhyID) from S_Info_ZhiYuan z where z.ZhyName = name having count(*) = 1), '');
end $$;
