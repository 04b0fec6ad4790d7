-- Posts an open document, all that it does but storing it: the form copies head and lines afterwards, in the same
-- transaction. djbh_saved is the number under which an earlier try was stored; then nothing was done.
create or replace function SPBill_Tally(gzid text, djlxbs text, fdbs text default '', mkbh text default 'A',
                                        djbh_tiqu text default '', djkp_xiugai_flag text default '否',
                                        out djbh_saved text)
language plpgsql as $$
declare
    rule constant S_BillPosting := posting_rule(djlxbs);
    head jsonb := jsonb_build_object('zhy', (select d.lxsm from djlxfa d where d.djlx = djlxbs)) || document_head(gzid);
    lines tmp_dj_line[] := signed_lines(gzid, rule);
    number constant text := head ->> 'djbh';
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
    sources text[] := array(select l.xgdjbh from unnest(lines) l where l.xgdjbh <> ''
                            union select p.xgdjbh from ywmxk p where p.djbh = head ->> 'djbh' and p.xgdjbh <> '');
    source text;
    released text;
begin
    if cardinality(lines) = 0 then
        sources := sources || djbh_tiqu;
    end if;
    insert into dj_gzrec (gzid, djbhbs) values (gzid, rule.djbs || rule.djlx) on conflict do nothing;
    perform lock_for_posting(gzid, sources || case when reversal then number end,
                             array[head ->> 'cardid'],
                             array(select l.spid from unnest(lines) l) || array[head ->> 'spid'],
                             array[head ->> 'dwbh']);
    select coalesce(r.djbh, '') into djbh_saved from dj_gzrec r where r.gzid = SPBill_Tally.gzid;
    if djbh_saved <> '' then
        return;
    end if;
    djbh_saved := '';
    if coalesce(number, '') !~ '^[A-Z]{3}[A-Z0-9]{5}' then
        perform refuse(1, '单据还没有编号，请重新保存');
    end if;
    if lower(rule.headtb) = 'gsp_bhgyp_shenpi' then
        perform check_rejects(head, djbh_tiqu);
    end if;
    if djkp_xiugai_flag = '是' then
        perform release_document(number, rule);
    end if;

    if rule.takes = 'count' and not reversal then
        lines := count_on_document(head, lines);
    end if;
    if reversal then
        perform check_reversed_head(number, head);
        lines := array(select reversed_line(number, l) from unnest(lines) l);
        for i in 1 .. cardinality(lines) loop       -- further lines of it
            lines[i].dj_sn := i + (select max(y.dj_sn) from ywmxk y where y.djbh = number);
        end loop;
        perform carry_back(l, leaving(rule, l)) from unnest(lines) l;
    elsif rule.movement in ('receipt', 'issue', 'loss', 'send', 'move') then
        lines := spread_over_batches(lines, rule, head);
    end if;
    perform check_document(rule, head, lines);
    released := released_goods(rule, head, lines);
    if released <> coalesce(head ->> 'released', '') then
        perform refuse(8, released);
    end if;

    if rule.movement = 'points' then
        perform move_card(head ->> 'cardid', number, '调整', jifen => (select sum(l.jifenzj) from unnest(lines) l),
                          Remark => head ->> 'beizhu', username => head ->> 'username', fdbs => fdbs);
    elsif rule.movement <> 'none' then
        lines := array(select post_line(rule, head, l) from unnest(lines) l);
        perform set_config('shop.line', '', true);
    end if;
    if rule.requests then
        for i in 1 .. cardinality(lines) loop
            lines[i].bhshl := lines[i].shl;
        end loop;
    end if;
    if cardinality(lines) > 0 then
        perform set_document_lines(gzid, rule, lines);
    end if;
    perform set_document_head(gzid, document_totals(rule, lines) || document_words(rule, head)
                              || jsonb_build_object('zhy', head -> 'zhy', 'djbh_tiqu', djbh_tiqu));

    if rule.owed <> '' then
        perform set_document_head(gzid, jsonb_build_object('sjsz', owe_document(rule, head, lines)));
    end if;
    foreach source in array sources loop
        perform mark_source(source, case cardinality(lines)
            when 0 then jsonb_build_array(jsonb_build_object('shl', line_number(head, 'shl')))
            else (select jsonb_agg(jsonb_build_object('line', l.xgRowGuid,
                                                      'shl', taken_by(rule, l) * case when reversal then -1 else 1 end))
                  from unnest(lines) l where l.xgdjbh = source and rule.movement <> 'price') end);
    end loop;
    -- Requests as the store that ships sees them. Of those that are kept only there nothing else tells that they were taken.
    foreach source in array sources loop
        continue when (rule_of(source)).requests is not true;
        update rec_ftphhz h set yitiqu = t.taken, is_zx = coalesce((select m.is_zx from SmartPleaseGoodsMaster m
                                                                    where m.djbh = h.djbh), t.taken)
        from (select case when reversal then '否' else '是' end as taken) t
        where h.djbh = source and (reversal or h.yitiqu <> '是' or exists (select from open_lines(h.djbh)));
        if not found and not reversal then
            perform refuse(3, format('请货单 %s 已被别人提取或撤回，请重新选择', source));
        end if;
    end loop;
    if rule.wasordered then
        perform receive_quoted(number, l.spid, line_value(l, rule.shlfld), order_of(l.xgdjbh, l.xgRowGuid))
        from unnest(lines) l where exists (select from SmartQuoteGoodsSumList q where q.spid = l.spid);
    end if;
    perform keep_prices(rule, head, lines);
    update dj_gzrec r set djbh = number where r.gzid = SPBill_Tally.gzid;
end $$;
