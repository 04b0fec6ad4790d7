-- Goods from another store that fail their inspection are the chain's own all the same: they come in to the place of
-- rejected goods, whence they can't be sold. Once the verdict is another one, they go where the document says.
create or replace function set_aside(line tmp_dj_line, hw text) returns tmp_dj_line
language plpgsql stable as $$
declare
    rejects constant text := place_of('不合格品区');
    place huoweizl;
begin
    if line.gsp_check = '不合格' or line.hw = rejects then
        select * into place from huoweizl h where h.hw = case when line.gsp_check = '不合格' then rejects
                                                              else set_aside.hw end;
        if found then
            line.hw := place.hw;
            line.hwbh := place.hwbh;
            line.huowname := place.huowname;
        end if;
    end if;
    return line;
end $$;
