-- Opens packs of a goods into the units that it is sold in: what expires first, at the same value, into the location
-- for loose goods, but none that the open bill lshh sells whole. Answers how many packs there were to open.
create or replace function split_pack(zhhsp_spid text, packs numeric, fdbs text default '',
                                      lshh text default '') returns numeric
language plpgsql as $$
declare
    pair chlspdymx;
    pack batches_left;
    loose constant text := place_of('拆零区');
    units text;
    worth numeric;
    number text;
    taken numeric;
    opened numeric := 0;
begin
    select * into pair from chlspdymx c where c.zhhsp_spid = split_pack.zhhsp_spid and c.chlxs > 1
    order by c.chlsp_spid limit 1;
    if not found then
        return 0;
    end if;
    perform lock_for_posting('', spids => array[pair.zhhsp_spid]);
    if not exists (select from usable_goods u where u.spid = pair.chlsp_spid) then        -- nobody could sell its units
        return 0;
    end if;
    for pack in select b.* from usable_batches('till', pair.zhhsp_spid) b where b.shl >= 1
                order by not b.displays, nullif(expiry_day(b.sxrq), ''), b.rq, b.GuidPiCi loop
        taken := least(packs - opened, floor(pack.shl - (
            select greatest(sum(l.shl), 0) from tmp_pos_mxls l
            where (l.lshh, l.GuidPiCi) = (split_pack.lshh, pack.GuidPiCi))));
        continue when taken <= 0;
        opened := opened + taken;
        number := next_number('NEC');
        select -m.received into worth from move_stock(number, 1, pair.zhhsp_spid, pack.hw, rkshl => -taken,
                                                      GuidPiCi => pack.GuidPiCi, about => '{"zhy": "商品拆零"}') m;
        select b.GuidPiCi into units from usable_batches('till', pair.chlsp_spid, loose, pack.pihao) b
        where (b.pici_from, b.pihao) = (pack.pici_from, pack.pihao) limit 1; -- older units may have expired by themselves
        if units is null then
            units := new_batch('', pair.chlsp_spid, loose, pack.gebjj / pair.chlxs,
                               to_jsonb(pack) || jsonb_build_object('supplier', pack.pici_dwID, 'spbsm', ''));
        end if;
        perform move_stock(number, 2, pair.chlsp_spid, loose, rkshl => taken * pair.chlxs, rkje => worth,
                           GuidPiCi => units, about => '{"zhy": "商品拆零"}');
    end loop;
    return opened;
end $$;
