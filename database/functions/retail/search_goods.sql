-- Goods whose code begins with what was typed, or whose mnemonic or name contains it; those in stock first.
-- Chinese text is only looked for in names, and as it stands: comparing it without regard to case takes three times as
-- long.
create or replace function search_goods(typed text) returns text[]
language plpgsql stable as $$
declare
    part constant text := replace(replace(replace(typed, '\', '\\'), '%', '\%'), '_', '\_');
begin
    if typed ~ '[^[:ascii:]]' then
        return array(select g.spid from spkfk g left join spkfjc f on f.spid = g.spid
                     where g.beactive = '是' and (g.spmch like '%' || part || '%'
                                                 or g.spmch like '%' || upper(part) || '%')
                     order by coalesce(f.kcshl, 0) > 0 desc, g.spbh collate "C" limit 200);
    end if;
    return array(select g.spid from spkfk g left join spkfjc f on f.spid = g.spid
                 where g.beactive = '是'
                   and (g.spbh ilike part || '%' or g.zjm ilike '%' || part || '%' or g.spmch ilike '%' || part || '%')
                 order by coalesce(f.kcshl, 0) > 0 desc, g.spbh collate "C" limit 200);
end $$;
