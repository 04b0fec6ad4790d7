-- Books what a count sheet has found missing, in portions of so many goods, each a transaction of its own: a long sheet
-- keeps no till waiting. Answers how many lines wait. Articles that were switched off since are left alone like those
-- that nobody has counted.
create or replace function post_differences(djbh text, most integer default null, username text default '',
                                            bm text default '', ywy text default '')
returns integer
language plpgsql as $$
declare
    goods text[];
    line record;
    lot record;
    counter text;
begin
    perform lock_for_posting(djbh);
    if not is_being_posted(djbh) then
        perform take_looks(djbh);
    end if;
    goods := array(select distinct l.spid from looks l join usable_goods using (spid)
                   where l.djbh = post_differences.djbh and l.psshl is null order by l.spid limit most);
    perform lock_for_posting(djbh, spids => goods);
    for line in select * from missing(djbh, goods) m order by m.dj_sn loop
        counter := coalesce((select m.counted_by from Base_PanDian_New_mx m
                             where (m.djbh, m.dj_sn) = (post_differences.djbh, line.dj_sn)),
                            (select m.counted_by from pdmx m
                             where (m.djbh, m.dj_sn) = (post_differences.djbh, line.dj_sn)));
        for lot in select p.*, sum(p.quantity) over (rows unbounded preceding) as so_far
                   from pick_batches('count', line.spid, line.hw, line.psshl, '', line.pihao) p
                   where line.psshl <> 0 loop
            perform move_stock(
                djbh, line.dj_sn, line.spid, line.hw, chkshl => lot.quantity,
                GuidPiCi => coalesce(nullif(lot.batch, ''), line.GuidPiCi),
                chkje => round(line.psje * lot.so_far / line.psshl, 2)
                - round(line.psje * (lot.so_far - lot.quantity) / line.psshl, 2),
                about => jsonb_build_object('pihao', line.pihao, 'bm', bm, 'ywy', ywy, 'username', username,
                                            'zhy', '盘点记账' || coalesce('，盘点人 ' || nullif(counter, ''), '')));
        end loop;
        update looks l set psshl = line.psshl, pihao = line.pihao
        where (l.djbh, l.spid, l.dj_sn) = (post_differences.djbh, line.spid, line.dj_sn);
    end loop;
    return case when cardinality(goods) < most then 0
                else (select count(*) from looks l where l.djbh = post_differences.djbh and l.psshl is null) end;
end $$;
