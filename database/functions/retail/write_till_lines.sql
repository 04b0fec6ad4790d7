-- Writes what has changed in the lines of an open bill, by their numbers: a new one says all, one without pieces goes.
-- Then each has a batch, its cost and its amounts. Answers all lines, what is to be told of the stock of the goods that
-- are `asked` for, and which batches give what one alone doesn't hold. Refuses what the stock doesn't
-- allow, and prices typed below the lowest of the place.
create or replace function write_till_lines(lshh text, changes jsonb, asked text[] default '{}')
returns table (line tmp_pos_mxls, told text, spread text)
language plpgsql set plan_cache_mode = force_generic_plan as $$
declare
    changed constant integer[] := array(select c.plh from jsonb_to_recordset(changes) c(plh integer));
    several constant boolean := cardinality(asked) > 1; -- the refusal must say which one it means
    each record;
begin
    insert into tmp_pos_mxls (lshh, plh) -- with the table's defaults
    select write_till_lines.lshh, c.plh from unnest(changed) c(plh)
    where not exists (select from tmp_pos_mxls l where (l.lshh, l.plh) = (write_till_lines.lshh, c.plh));
    with now as (
        delete from tmp_pos_mxls l using jsonb_array_elements(changes) c(change)
        where (l.lshh, l.plh) = (write_till_lines.lshh, cast(c.change ->> 'plh' as integer))
        returning jsonb_populate_record(l, jsonb_strip_nulls(c.change)) as line)
    insert into tmp_pos_mxls select (n.line).* from now n where (n.line).shl <> 0;

    for each in select l.RowID, l.spid as goods, b.* from tmp_pos_mxls l
    left join lateral (select * from till_batches(l.spid) limit 1) b on true
                where l.lshh = write_till_lines.lshh and l.plh = any (changed) and concat(l.GuidPiCi, l.hw) = ''
                  and coalesce(l.jingd, '') <> '联营' loop
        if each.hw is null then
            perform refuse(2, concat_ws(E'\n', case when several then goods_label(each.goods) end, '没有此商品，不能销售'));
        elsif each.CurrentState <> '合格' then
            perform refuse(6, concat_ws(E'\n', case when several then goods_label(each.goods) end,
                                         '此商品已经被锁定,不能销售,请联系质管部处理!'));
        end if;
        update tmp_pos_mxls l set (GuidPiCi, pihao, sxrq, hw) = (each.GuidPiCi, each.pihao, each.sxrq, each.hw)
        where l.RowID = each.RowID;
    end loop;
    update tmp_pos_mxls l set chbdj = unit_cost(l.spid, l.hw, l.GuidPiCi)
    where l.lshh = write_till_lines.lshh and l.plh = any (changed);
    perform price_till_line(lshh, c) from unnest(changed) c;
    perform refuse(6, c.message) from tmp_pos_mxls l cross join too_cheap(l.spid, l.hw, l.dj) c(message)
    where l.lshh = write_till_lines.lshh and l.plh = any (changed) and l.is_gaijia = '是' and l.shl > 0
      and c.message <> '';

    for each in select v.*, trim(both E'\n' from concat(case when several then goods_label(l.spid) end, E'\n',
                                                        v.message, E'\n', v.detail)) as text
                from tmp_pos_mxls l
                cross join lateral (select case when l.is_xuanpihao = '是' then l.GuidPiCi else '' end as GuidPiCi,
                                           case when l.is_xuanpihao = '是' then l.hw else '' end as hw,
                                           -- else others may have the rest
                                           case when l.is_xuanpihao = '是' then l.pihao else '' end as pihao) lot
                cross join lateral SBP_ls_dj_field_verify(l.lshh, '', '', '', '', '', 'shl', l.spid, lot.GuidPiCi,
                                                          l.plh, l.shl, l.dj, l.lshj, lot.hw, lot.pihao, '') v
                where l.lshh = write_till_lines.lshh and l.spid = any (asked) and coalesce(l.jingd, '') <> '联营'
                  and l.MaxSaleVolume = 0 and v.code < 2 order by v.code desc loop
        if each.code = 1 then
            perform refuse(5, each.text);
        end if;
        told := each.text;
    end loop;
    spread := spread_till_lines(lshh);
    return query select l, write_till_lines.told, write_till_lines.spread from tmp_pos_mxls l
                 where l.lshh = write_till_lines.lshh order by l.plh, l.RowID;
end $$;
