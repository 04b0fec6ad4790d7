-- Settles lines that partners owe or are owed, or takes that back with negative amounts.
-- lines: djbh, dj_sn and jiesje, the amount settled now.
create or replace function settle_owed(jsdjbh text, lines jsonb) returns void
language plpgsql as $$
declare
    line record;
    owed mxysyf;
begin
    for line in select l.djbh, l.dj_sn, sum(l.jiesje) as jiesje
                from jsonb_to_recordset(lines) l(djbh text, dj_sn integer, jiesje numeric)
                group by l.djbh, l.dj_sn having sum(l.jiesje) <> 0 order by l.djbh, l.dj_sn loop
        update mxysyf o set yisfje = o.yisfje + line.jiesje,
                            jieqing = case when o.yisfje + line.jiesje = o.hsje then '是' else '否' end
        where o.djbh = line.djbh and o.dj_sn = line.dj_sn returning * into owed;
        if not found then
            perform refuse(2, format('单据 %s 没有第 %s 行的往来账，请重新提取明细', line.djbh, line.dj_sn));
        end if;
        if owed.yisfje not between least(owed.hsje, 0) and greatest(owed.hsje, 0) then
            perform refuse(3, format('单据 %s 第 %s 行未结 %s 元，不能结 %s 元，请重新提取明细', line.djbh, line.dj_sn,
                                     owed.hsje - owed.yisfje + line.jiesje, line.jiesje));
        end if;
        insert into DAT_js_mxls as s (jsdjbh, djbh, dj_sn, jiesje)
        values (settle_owed.jsdjbh, line.djbh, line.dj_sn, line.jiesje)
        on conflict on constraint dat_js_mxls_pkey do update set jiesje = s.jiesje + excluded.jiesje;
    end loop;
    perform change_balance(s.side, jsdjbh, s.dwbh, settled => s.settled)
    from (select t.side, o.dwbh, sum(l.jiesje) as settled
          from jsonb_to_recordset(lines) l(djbh text, dj_sn integer, jiesje numeric) join mxysyf o using (djbh, dj_sn)
          join trades t on t.djbs = left(o.djbh, 3)
          group by t.side, o.dwbh order by o.dwbh) s;
end $$;
