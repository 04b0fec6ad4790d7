-- Writes what has changed in the lines of an open bill, by their numbers: a new one says all, one without pieces goes.
-- Each has a batch then, its cost and its amounts. Answers all lines, what is to be told of the stock of the goods that
-- are `asked` for, and which batches give what one alone doesn't hold. Refuses what the stock doesn't
-- allow, and prices typed below the lowest of the place.
create or replace function write_till_lines(lshh text, changes jsonb, asked jsonb default '[]')
returns setof written_lines
language plpgsql set plan_cache_mode = force_generic_plan as $$
declare
    several constant boolean := jsonb_array_length(asked) > 1; -- the refusal must say which one it means
    change jsonb;
    line tmp_pos_mxls;
    isNew boolean;
    batch till_batch;
    isSpread boolean := changes <> '[]'; -- all that has changed has just got a batch that holds enough
    isAlone boolean; -- and no other line wants some of it, be it loose
    plain text[] := array[]::text[]; -- goods of whose stock nothing is to be told
    each record;
    verdict record;
    told text[] := array[]::text[];
    spread text;
begin
    for place in 0 .. jsonb_array_length(changes) - 1 loop
        change := changes -> place;
        select * into line from tmp_pos_mxls l
        where (l.lshh, l.plh) = (write_till_lines.lshh, cast(change ->> 'plh' as integer));
        isNew := not found;
        if isNew then
            line := new_till_line();
            line.lshh := lshh;
        else
            delete from tmp_pos_mxls l where l.RowID = line.RowID;
        end if;
        line := jsonb_populate_record(line, jsonb_strip_nulls(change));
        if line.shl = 0 then -- others may have its batch
            isSpread := false;
            continue;
        end if;

        batch := null;
        if concat(line.GuidPiCi, line.hw) = '' and coalesce(line.jingd, '') <> '联营' then
            select * into batch from till_batches(line.spid) limit 1;
            if batch.hw is null then
                perform refuse(2, concat_ws(E'\n', case when several then goods_label(line.spid) end,
                                            '没有此商品，不能销售'));
            elsif batch.state <> '合格' then
                perform refuse(6, concat_ws(E'\n', case when several then goods_label(line.spid) end,
                                            '此商品已经被锁定,不能销售,请联系质管部处理!',
                                            format('批号 %s：%s', batch.pihao, batch.state)));
            end if;
            line.GuidPiCi := batch.GuidPiCi;
            line.pihao := batch.pihao;
            line.sxrq := batch.sxrq;
            line.hw := batch.hw;
        end if;
        isAlone := coalesce(batch.shl, 0) >= line.shl
            and not exists (select from tmp_pos_mxls l where l.lshh = write_till_lines.lshh
                            and l.spid in (select line.spid union all select c.chlsp_spid from chlspdymx c
                                           where c.zhhsp_spid = line.spid));
        isSpread := isSpread and isAlone;
        plain := case when isAlone and till_sells_plainly(line.spid, batch, line.shl) then plain || line.spid
                      else array_remove(plain, line.spid) end;

        line.chbdj := unit_cost(line.spid, line.hw, line.GuidPiCi);
        line := priced_line(line);
        if line.is_gaijia = '是' and line.shl > 0 and too_cheap(line.spid, line.hw, line.dj) <> '' then
            perform refuse(6, too_cheap(line.spid, line.hw, line.dj));
        end if;
        if isNew then
            insert into tmp_pos_mxls overriding user value select line.*;
        else
            insert into tmp_pos_mxls select line.*;
        end if;
    end loop;

    asked := asked - plain;
    if asked <> '[]' then
        for each in select l.spid, l.plh, l.shl, l.dj, l.lshj, lot.* from tmp_pos_mxls l
                    left join lateral (select l.GuidPiCi, l.hw, l.pihao) lot
                        on l.is_xuanpihao = '是' -- else others may have the rest
                    where l.lshh = write_till_lines.lshh and asked ? l.spid and coalesce(l.jingd, '') <> '联营'
                      and l.MaxSaleVolume = 0 loop
            select v.code, concat_ws(E'\n', nullif(v.message, ''), nullif(v.detail, '')) as text into verdict
            from SBP_ls_dj_field_verify(lshh, '', '', '', '', '', 'shl', each.spid, each.GuidPiCi, each.plh, each.shl,
                                        each.dj, each.lshj, each.hw, each.pihao, '') v;
            if verdict.code = 1 then
                perform refuse(5, verdict.text);
            elsif verdict.code = 0 then
                told := told || verdict.text;
            end if;
        end loop;
        for verdict in select concat_ws(E'\n', p.message, p.detail) as text, p.refuses from packs_lacking(lshh) p
                       where asked ?| array[p.pack, p.loose] loop
            if verdict.refuses then
                perform refuse(5, verdict.text);
            end if;
            told := told || verdict.text;
        end loop;
    end if;
    if not isSpread then
        spread := spread_till_lines(lshh);
    end if;
    return query select l.*, array_to_string(told, E'\n\n'), spread from tmp_pos_mxls l
                 where l.lshh = write_till_lines.lshh order by l.plh, l.RowID;
end $$;
