-- Saves documents as the document form does, so that a flow reads as what a user does.

-- Posts and stores a document. Lines name spid and shl, with hshj where there is a price; the rest follows as in the form.
create function save(type text, head jsonb, lines jsonb, replaces text default '') returns text
language plpgsql as $$
declare
    prefix constant text := (select djbs from djlxfa where djlx = type);
    gzid_ constant text := next_number('LGZ');
    work constant text := format('tmp_dj_%s%s', prefix, type);
    reversed constant text := case when head ->> 'dj_chonghong' = '是' then head ->> 'chonghdjbh' else '' end;
    number text;
    line jsonb;
begin
    insert into dj_gzrec (gzid, djbhbs) values (gzid_, prefix || type);
    insert into tmp_dj_mast (gzid, fieldname, fieldvalue)
    select gzid_, key, value from jsonb_each_text(jsonb_build_object('rq', to_char(current_date, 'yyyy-mm-dd'),
        'username', '测试', 'zydengji', '总部', 'dj_chonghong', '否', 'chonghdjbh', '') || head);
    for line in select jsonb_build_object('gzid', gzid_, 'dj_sn', n, 'dj_sort', n, 'rowguid', new_guid())
                       || case when l ? 'hshj' and not l ? 'hsje' then amounts(l) else '{}' end || (l - 'rowguid')
                from jsonb_array_elements(lines) with ordinality e(l, n) loop
        perform insert_row(work, line);
    end loop;
    if lines @? '$[*].xgdjbh' and reversed = '' then
        perform follow_goods(gzid_, type, 1, replaces <> '');
    end if;

    number := store_document(gzid_, type, fdbs => own_branch(), djbh_tiqu => coalesce(head ->> 'pulled', ''),
                             replaces => replaces, reverses => reversed);
    return coalesce(nullif(reversed, ''), number);
end $$;

create function amounts(line jsonb) returns jsonb
language sql as $$
    select jsonb_build_object('hsje', hsje, 'shlv', 13, 'je', round(hsje / 1.13, 2), 'she',
                              hsje - round(hsje / 1.13, 2), 'dj', round((line ->> 'hshj')::numeric / 1.13, 5))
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
    -- Only what says which line is meant: the rest is the posted line's.
    select jsonb_agg(jsonb_build_object('chonghrowguid', y.RowGuid, 'spid', y.spid, 'shl', turned * y.shl, 'je',
                                        turned * y.je, 'hsje', turned * y.hsje) order by y.dj_sort) into lines
    from ywmxk y where y.djbh = number and y.is_chonghong = '否' and (which is null or y.dj_sn = any (which));
    return save(head.djlx, to_jsonb(head) || jsonb_build_object('dj_chonghong', '是', 'chonghdjbh', number), lines);
end $$;

-- 可销批次, as the documents that sell list them.
create function offers(code text) returns table (batch text, kcshl numeric, chbdj numeric)
language plpgsql as $$
begin
    return query execute format('select l.GuidPiCi, l.kcshl, l.chbdj from (%s) l',
        (select replace(replace(s.zdysqls, ':v_get', quote_literal(code)), ':fdbs', '''WWW''') from zl_sel_fa s where s.fangabh = 'SP_PH'));
end $$;
