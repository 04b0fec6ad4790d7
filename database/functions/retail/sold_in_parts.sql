-- Whether an article is weighed or measured, is a unit of a pack that was opened, or lies in stock in parts already. All
-- others come and go as whole packs.
create or replace function sold_in_parts(spid text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from spkfk g
                   where g.spid = sold_in_parts.spid
                     and (g.gsp_yshshx = '中药' or g.isno_chail = '是'
                          or g.dw ~* '^(.*[克斤两钱升米]|[kmc]?[glm])$'
                          or exists (select from Store_pihao_pici b where b.spid = g.spid and b.shl <> trunc(b.shl))));
end $$;
