-- Stores a count sheet of the older kind, as the steps of its type say. head holds the boxes of the window.
create or replace function save_old_count(djlx text, head text, quantity text, class text, username text,
                                          fdbs text default '', mkbh text default 'A', call_id text default '',
                                          out djbh_new text)
language plpgsql as $$
declare
    boxes constant jsonb := cast(head as jsonb);
    hold constant text := next_number('LGZ');
    type djlxfa;
    step djsavetb;
    line record;
    hw text;
begin
    djbh_new := call_once(call_id);
    if djbh_new is not null then
        return;
    end if;
    select * into type from djlxfa d where d.djlx = save_old_count.djlx;
    select h.hw into hw from huoweizl h where h.beactive = '是' and h.huowname = boxes ->> 'huowname' limit 1;
    if hw is null then
        perform refuse(2, format('没有货位“%s”，请重新选择', boxes ->> 'huowname'));
    end if;
    djbh_new := (SOF_getmaxbh_fdbs(fdbs, type.djbs, 3, mkbh)).maxbh;
    insert into dj_gzrec (gzid, djbhbs) values (hold, type.djbs || type.djlx);
    perform set_document_head(hold, boxes || jsonb_build_object(
        'djbh', djbh_new, 'hw', hw, 'djbs', type.djbs, 'djlx', type.djlx, 'zhy', type.lxsm, 'username', username,
        'pdbz', '否',
        'rq', day_in(0), 'ontime', to_char(clock_timestamp(), 'hh24:mi:ss')));
    for step in select * from djsavetb s where s.djlx = save_old_count.djlx order by s.beizhu loop
        if step.lx = 'H' then
            perform insert_row(lower(step.tbname), document_head(hold));
        elsif step.lx = 'M' then
            for line in select to_jsonb(b) as row, row_number() over () as place
                        from stock_by_batch(boxes ->> 'huowname', boxes ->> 'jwh', boxes ->> 'filterbs', quantity,
                                            class) b loop
                perform insert_row(lower(step.tbname), line.row
                                   || jsonb_build_object('djbh', djbh_new, 'dj_sn', line.place));
            end loop;
        else
            execute format('select %I(gzid => $1, djlxbs => $2)', lower(step.tbname)) using hold, djlx;
        end if;
    end loop;
    if not exists (select from pdmx m where m.djbh = djbh_new) then
        perform refuse(1, '没有盘点数据！');
    end if;
    delete from tmp_dj_mast m where m.gzid = hold;
    delete from dj_gzrec r where r.gzid = hold;
    update S_FunctionCalls c set answer = djbh_new where c.call_id = save_old_count.call_id;
end $$;
