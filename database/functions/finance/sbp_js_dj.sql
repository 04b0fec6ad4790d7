-- Settles the lines that the workstation has chosen, with customers (XSJ) or suppliers (JHJ), and books the money. One
-- settlement a partner; the first number is answered. It has the day that its paper says; the money moves today.
create or replace function SBP_js_dj(djlx text, djbs text, dwbh text default '', ywy text default '',
                                     bm text default '', clientid text default '', username text default '',
                                     fdbs text default '', mkbh text default 'A', rq text default '', out djbh_new text)
language plpgsql as $$
declare
    side constant text := (rule_of(djbs)).owed;
    partner record;
    paid record;
    number text;
    received numeric;
    part numeric;
    total numeric;
    done numeric := 0;
begin
    perform from tmp_jsmxk m where m.clientid = SBP_js_dj.clientid order by m.RowID for update;
    select c.djbh into djbh_new from tmp_jsmxk m join cwk c on c.djbh = m.djbh where m.clientid = SBP_js_dj.clientid
    order by c.djbh limit 1;
    if found then
        return;
    end if;
    perform lock_for_posting('', dwbhs => array(select l.dwbh from tmp_js_mxls l
                                                where l.clientid = SBP_js_dj.clientid));
    perform check_settlement(clientid, dwbh);

    select sum(l.jiesje) - coalesce((select sum(m.koulje) from tmp_jsmxk m where m.clientid = SBP_js_dj.clientid),
                                    0) into total
    from tmp_js_mxls l where l.clientid = SBP_js_dj.clientid;
    for partner in select l.dwbh, sum(l.jiesje) as settled, min(l.ywy) as ywy, min(l.bm) as bm,
                          sum(l.jiesje) - coalesce((select sum(t.koulje) from tmp_dj_jsmx t
                                                    where (t.clientid, t.dwbh, t.jieqing) = (SBP_js_dj.clientid, l.dwbh,
                                                            1)), 0) as due
                   from tmp_js_mxls l where l.clientid = SBP_js_dj.clientid and l.jiesje <> 0 group by l.dwbh
                   order by l.dwbh loop
        number := next_number(djbs);
        djbh_new := coalesce(djbh_new, number);
        received := 0;
        perform settle_owed(number, (select jsonb_agg(jsonb_build_object('djbh', l.djbh, 'dj_sn', l.recnum,
                'jiesje', l.jiesje))
                                     from tmp_js_mxls l where l.clientid = SBP_js_dj.clientid
                                       and l.dwbh = partner.dwbh));
        for paid in select payment_book(coalesce(nullif(m.jsfsid, ''), m.jsfsbh)) as book, sum(m.sjsz) as money,
                           coalesce(string_agg(distinct nullif(m.zhy, ''), '、'), '结算') as zhy,
                           coalesce(string_agg(distinct nullif(m.zph, ''), '、'), '') as zph, -- two cheques, say
                           coalesce(string_agg(distinct nullif(m.beizhu, ''), '、'), '') as beizhu
                    from tmp_jsmxk m where m.clientid = SBP_js_dj.clientid and m.sjsz <> 0
                    group by 1 order by min(m.RowID) loop
            -- Shared by what each partner has to pay; the sum stays exact.
            part := case when total <> 0 then round(paid.money * (done + partner.due) / total, 2)
                         - round(paid.money * done / total, 2)
                         when djbh_new = number then paid.money else 0 end;
            perform move_payment(side, paid.book, number, partner.dwbh, part, paid.zhy, paid.zph, paid.beizhu);
            received := received + part;
        end loop;
        done := done + partner.due;
        insert into cwk (djbh, djbs, djlx, rq, dwbh, zhy, hsje, je, sjsz, jsfsid, bm, ywy, username, zydengji, fdbs,
                         dj_chonghong)
        select number, djbs, djlx, case SBP_js_dj.rq when '' then booking_day() else picked_day(SBP_js_dj.rq) end,
               partner.dwbh, '结算', partner.settled, received, received,
               coalesce((select min(m.jsfsid) from tmp_jsmxk m where m.clientid = SBP_js_dj.clientid), ''),
               coalesce(nullif(SBP_js_dj.bm, ''), partner.bm), coalesce(nullif(SBP_js_dj.ywy, ''), partner.ywy),
               username, data_level(username), fdbs, '否';
    end loop;
    update tmp_jsmxk m set djbh = djbh_new where m.clientid = SBP_js_dj.clientid;
end $$;
