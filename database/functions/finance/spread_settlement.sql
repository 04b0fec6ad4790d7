-- Spreads what the workstation settles over the lines of the ticked documents, and begins the line that says into which
-- account book the money goes. A document of which less than 1 would stay open is settled whole.
create or replace function spread_settlement(clientid text, jsdjbh text, by_line boolean default false) returns void
language plpgsql as $$
declare
    document tmp_dj_jsmx;
    line mxysyf;
    side integer;
    is_whole boolean;
    rest numeric;
    part numeric;
begin
    delete from tmp_jsmxk m where m.clientid = spread_settlement.clientid;
    delete from tmp_js_mxls l where l.clientid = spread_settlement.clientid;
    insert into tmp_jsmxk (clientid, cysyfk, sjsz)
    select spread_settlement.clientid, coalesce(sum(t.cysyfk), 0), coalesce(sum(t.sjsz), 0)
    from tmp_dj_jsmx t where t.clientid = spread_settlement.clientid and t.jieqing = 1;

    for document in select * from tmp_dj_jsmx t where t.clientid = spread_settlement.clientid and t.jieqing = 1
                    order by t.djbh, t.recnum loop
        rest := document.cysyfk;
        side := case when rest < 0 then -1 else 1 end;
        is_whole := side * (document.hsje - document.yisfje - document.cysyfk) < 1;
        for line in select * from mxysyf o where o.djbh = document.djbh and o.jieqing = '否'
                                             and (not by_line or o.dj_sn = document.dj_sn) order by o.dj_sn loop
            part := line.hsje - line.yisfje;
            if not is_whole and side * part > side * rest then
                part := rest;
            end if;
            rest := rest - part;
            insert into tmp_js_mxls (clientid, jsdjbh, djbh, recnum, spid, rq, dwbh, ywy, bm, hsje, yisfje, jiesje)
            values (spread_settlement.clientid, spread_settlement.jsdjbh, line.djbh, line.dj_sn, line.spid, line.rq, line.dwbh,
                    document.ywy, document.bm, line.hsje, line.yisfje, part);
        end loop;
    end loop;
end $$;
