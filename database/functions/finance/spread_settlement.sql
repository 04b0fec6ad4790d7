-- Spreads what the workstation settles over the lines of the ticked documents, and begins the line that says into which
-- account book the money goes. A document of which less than 1 would stay open is settled whole, the rest is let off.
-- What was taken back within a document counts first, so that all of the money finds its lines.
create or replace function spread_settlement(clientid text, jsdjbh text, by_line boolean default false) returns void
language plpgsql as $$
declare
    line record;
    document bigint;
    rest numeric; -- of what is settled of the document
    part numeric;
begin
    delete from tmp_jsmxk m where m.clientid = spread_settlement.clientid;
    delete from tmp_js_mxls l where l.clientid = spread_settlement.clientid;
    update tmp_dj_jsmx t set cysyfk = t.hsje - t.yisfje, koulje = t.hsje - t.yisfje - t.sjsz
    where t.clientid = spread_settlement.clientid and t.jieqing = 1
      and sign(t.hsje - t.yisfje) * (t.hsje - t.yisfje - t.cysyfk) > 0 and abs(t.hsje - t.yisfje - t.cysyfk) < 1;
    insert into tmp_jsmxk (clientid, cysyfk, koulje, sjsz)
    select spread_settlement.clientid, coalesce(sum(t.cysyfk), 0), coalesce(sum(t.koulje), 0), coalesce(sum(t.sjsz), 0)
    from tmp_dj_jsmx t where t.clientid = spread_settlement.clientid and t.jieqing = 1;

    for line in select t.RowID as document, t.cysyfk, t.ywy, t.bm, t.side,
        t.side * (t.hsje - t.yisfje - t.cysyfk) < 1 as is_whole,
                       o.djbh, o.dj_sn, o.spid, o.rq, o.dwbh, o.hsje, o.yisfje
                from (select *, sign(d.hsje - d.yisfje) as side from tmp_dj_jsmx d
                      where d.clientid = spread_settlement.clientid and d.jieqing = 1) t
                join mxysyf o on o.djbh = t.djbh and o.jieqing = '否' and (not by_line or o.dj_sn = t.dj_sn)
                order by t.djbh, t.recnum, t.RowID, t.side * (o.hsje - o.yisfje) >= 0, o.dj_sn loop
        if document is distinct from line.document then
            document := line.document;
            rest := line.cysyfk;
        end if;
        part := line.hsje - line.yisfje;
        if not line.is_whole and line.side * part > line.side * rest then
            part := rest;
        end if;
        rest := rest - part;
        insert into tmp_js_mxls (clientid, jsdjbh, djbh, recnum, spid, rq, dwbh, ywy, bm, hsje, yisfje, jiesje)
        values (spread_settlement.clientid, spread_settlement.jsdjbh, line.djbh, line.dj_sn, line.spid, line.rq,
                line.dwbh, line.ywy, line.bm, line.hsje, line.yisfje, part);
    end loop;
end $$;
