-- Lists for the workstation what it can settle: the open documents of a partner or of a salesperson, or the open lines
-- of a partner, on the side of the settlement that djbs begins.
create or replace function offer_to_settle(clientid text, djbs text, dwbh text default '', ywy text default '',
                                           ywyid text default '', by_line boolean default false) returns void
language plpgsql as $$
declare
    owed constant text := (rule_of(djbs)).owed;
begin
    delete from tmp_dj_jsmx t where t.clientid = offer_to_settle.clientid;
    if by_line then
        insert into tmp_dj_jsmx (clientid, djbh, rq, dwbh, dwmch, ywy, bm, spid, spbh, spmch, shpgg, shpchd, dj_sn,
                                 recnum, shl, hshj, hsje, yisfje)
        select offer_to_settle.clientid, o.djbh, o.rq, o.dwbh, p.dwmch, o.ywy, o.bm, o.spid, g.spbh, g.spmch, g.shpgg,
               g.shpchd, o.dj_sn, o.dj_sn, o.shl, o.hshj, o.hsje, o.yisfje
        from mxysyf o join mchk p using (dwbh) join spkfk g using (spid)
        where o.dwbh = offer_to_settle.dwbh and left(o.djbh, 3) in (select t.djbs from trades t where t.side = owed)
          and o.jieqing = '否'
        order by o.rq, o.djbh, o.dj_sort;
    else
        -- Once each, whoever took lines of it back on whatever day: it is settled as a whole, and comes to the same
        -- each time.
        insert into tmp_dj_jsmx (clientid, djbh, rq, dwbh, dwmch, ywy, bm, hsje, yisfje)
        select offer_to_settle.clientid, d.djbh, d.rq, d.dwbh, p.dwmch, d.ywy, d.bm, d.hsje, d.yisfje
        from (select o.djbh, o.dwbh, min(o.rq) as rq, (array_agg(o.ywy order by o.dj_sn))[1] as ywy,
                     (array_agg(o.ywyid order by o.dj_sn))[1] as ywyid, (array_agg(o.bm order by o.dj_sn))[1] as bm,
                     sum(o.hsje) as hsje, sum(o.yisfje) as yisfje
              from mxysyf o
              where o.djbh in (select l.djbh from mxysyf l
                               where left(l.djbh, 3) in (select t.djbs from trades t where t.side = owed)
                                 and l.jieqing <> '是'
                                 and (offer_to_settle.ywy <> '' or l.dwbh = offer_to_settle.dwbh))
              group by o.djbh, o.dwbh) d join mchk p using (dwbh)
        where offer_to_settle.ywy = ''
              or case when '' in (d.ywyid, offer_to_settle.ywyid) then d.ywy = offer_to_settle.ywy
                      else d.ywyid = offer_to_settle.ywyid end
        order by d.rq, d.djbh;
    end if;
    if not found then
        perform refuse(2, '没有可结算单据!');
    end if;
end $$;
