-- Goods that a branch has entered by itself are unknown to all others.
create or replace function refuse_own_goods(receiver text, lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    own text;
begin
    if is_elsewhere(receiver) and not exists (select from Chain_Info_FenDian f
                                              where f.IsNo_BenDian = '是' and f.IsNo_ZongDian = '是') then
        select goods_label(g.spid) into own from unnest(lines) l join spkfk g on g.spid = l.spid
        where g.fdbs = own_branch() limit 1;
        if own is not null then
            perform refuse(6, format('%s是本店自建的，%s没有它的档案，请删除这一行', own, shop_label(receiver)));
        end if;
    end if;
end $$;
