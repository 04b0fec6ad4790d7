-- Nobody here takes these lines of a delivery any more: its sender takes them back.
create or replace function hold_back(djbh text, lines text[]) returns void
language plpgsql as $$
begin
    update ywmxk l set is_chonghong = '是' where l.djbh = hold_back.djbh and l.RowGuid = any (lines)
      and l.is_chonghong <> '是';
    if found then
        update cwk c set dj_chonghong = '是'
        where c.djbh = hold_back.djbh and not exists (select from ywmxk l
                                                      where l.djbh = c.djbh and l.is_chonghong <> '是');
    end if;
end $$;
