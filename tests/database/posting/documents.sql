-- Saves documents as the document form does, so that a flow reads as what a user does.

-- Copies values into a new row, by column names in any case; other columns keep their defaults.
create function put(target text, row_ jsonb) returns void
language plpgsql as $$
declare
    columns text;
begin
    select string_agg(quote_ident(a.attname), ', ') into columns from pg_attribute a
    where a.attrelid = target::regclass and a.attnum > 0 and not a.attisdropped and row_ ? a.attname::text;
    execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)', target, columns) using row_;
end $$;

-- Posts and stores a document. Lines name spid and shl, with hshj where there is a price; the rest follows as in the form.
create function save(type text, head jsonb, lines jsonb, replaces text default '') returns text
language plpgsql as $$
declare
    prefix constant text := (select djbs from djlxfa where djlx = type);
    gzid_ constant text := next_number('LGZ');
    work constant text := format('tmp_dj_%s%s', prefix, type);
    reversal constant boolean := coalesce(head ->> 'dj_chonghong' = '是', false);
    number text := next_number(prefix);
    stored text := case when reversal then head ->> 'chonghdjbh' when replaces <> '' then replaces else number end;
    step record;
    line jsonb;
    copied jsonb;
begin
    insert into dj_gzrec (gzid, djbhbs) values (gzid_, prefix || type);
    insert into tmp_dj_mast (gzid, fieldname, fieldvalue)
    select gzid_, key, value from jsonb_each_text(jsonb_build_object('djbh', stored, 'rq', to_char(current_date, 'yyyy-mm-dd'),
        'username', '测试', 'zydengji', '总部', 'dj_chonghong', '否', 'chonghdjbh', '') || head);
    for line in select jsonb_build_object('gzid', gzid_, 'dj_sn', n, 'dj_sort', n, 'rowguid', new_guid())
                       || case when l ? 'hshj' and not l ? 'hsje' then amounts(l) else '{}' end || l
                from jsonb_array_elements(lines) with ordinality e(l, n) loop
        perform put(work, line);
    end loop;

    if replaces <> '' and jsonb_array_length(lines) > 0 then
        for step in select tbname from djsavetb where djlx = type and lx in ('H', 'M') order by lx loop
            execute format('delete from %s where djbh = $1', step.tbname) using replaces;
        end loop;
    end if;
    perform SPBill_Tally(gzid_, type, djkp_xiugai_flag => case when replaces <> '' then '是' else '否' end,
                         djbh_tiqu => coalesce(head ->> 'pulled', ''));
    for step in select lx, tbname from djsavetb where djlx = type and lx in ('H', 'M') order by lx loop
        if step.lx = 'H' and not reversal then
            perform put(step.tbname, document_head(gzid_) || jsonb_build_object('djbh', stored));
        elsif step.lx = 'M' then
            for copied in execute format('select to_jsonb(l) from %s l where gzid = $1 order by dj_sn', work) using gzid_ loop
                perform put(step.tbname, copied || jsonb_build_object('djbh', stored)
                                         || case when reversal then jsonb_build_object('chonghdjbh', number) else '{}' end);
            end loop;
        end if;
    end loop;
    if reversal then
        update ywmxk set is_chonghong = '是' where chonghdjbh = number;
        update ywmxk a set is_chonghong = '是' from ywmxk b
        where b.chonghdjbh = number and (a.djbh, a.spid, a.dj_sort) = (b.djbh, b.spid, b.dj_sort);
        update cwk c set is_chonghong = '是', hsje = s.hsje, je = s.je, ml = s.ml,
                         dj_chonghong = case when s.open then '否' else '是' end
        from (select sum(y.hsje) as hsje, sum(y.je) as je, sum(y.ml) as ml, bool_or(y.is_chonghong <> '是') as open from ywmxk y where y.djbh = stored) s
        where c.djbh = stored;
    end if;
    return stored;
end $$;

create function amounts(line jsonb) returns jsonb
language sql as $$
    select jsonb_build_object('hsje', hsje, 'shlv', 13, 'je', round(hsje / 1.13, 2), 'she', hsje - round(hsje / 1.13, 2),
                              'dj', round((line ->> 'hshj')::numeric / 1.13, 5))
    from (select round((line ->> 'shl')::numeric * (line ->> 'hshj')::numeric, 2) as hsje) a;
$$;

-- Takes back lines of a posted document (all that are left when none is named), as the red-reverse dialog does.
create function red_reverse(number text, which integer[] default null) returns text
language plpgsql as $$
declare
    head cwk;
    lines jsonb;
    turned constant integer := case when left(number, 3) in ('XSC', 'JHC') then 1 else -1 end;
begin
    select * into head from cwk where djbh = number;
    select jsonb_agg(to_jsonb(y) || jsonb_build_object('dj_sn', (select max(dj_sn) from ywmxk where djbh = number) + n, 'ml', -y.ml,
                'shl', turned * y.shl, 'je', turned * y.je, 'hsje', turned * y.hsje, 'she', turned * y.she)) into lines
    from (select *, row_number() over (order by dj_sort) as n from ywmxk
          where djbh = number and is_chonghong = '否' and (which is null or dj_sn = any (which))) y;
    return save(head.djlx, to_jsonb(head) || jsonb_build_object('dj_chonghong', '是', 'chonghdjbh', number), lines);
end $$;
