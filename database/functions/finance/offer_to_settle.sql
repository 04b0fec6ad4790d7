-- Lists for the workstation what it can settle: the open documents of a partner or of a salesperson, or the open lines
-- of a partner. Numbers of the customers' side begin with X, those of the suppliers' with J.
create or replace function offer_to_settle(clientid text, djbs text, dwbh text default '', ywy text default '',
                                           by_line boolean default false) returns void
language plpgsql as $$
begin
    delete from tmp_dj_jsmx t where t.clientid = offer_to_settle.clientid;
    if by_line then
        insert into tmp_dj_jsmx (clientid, djbh, rq, dwbh, dwmch, ywy, bm, spid, spbh, spmch, shpgg, shpchd, dj_sn, recnum, shl, hshj, hsje, yisfje)
        select offer_to_settle.clientid, o.djbh, o.rq, o.dwbh, p.dwmch, o.ywy, o.bm, o.spid, g.spbh, g.spmch, g.shpgg, g.shpchd,
               o.dj_sn, o.dj_sn, o.shl, o.hshj, o.hsje, o.yisfje
        from mxysyf o join mchk p using (dwbh) join spkfk g using (spid)
        where o.dwbh = offer_to_settle.dwbh and o.djbh like left(djbs, 2) || '%' and o.jieqing = '否'
        order by o.rq, o.djbh, o.dj_sort;
    else
        insert into tmp_dj_jsmx (clientid, djbh, rq, dwbh, dwmch, ywy, bm, hsje, yisfje)
        select offer_to_settle.clientid, o.djbh, o.rq, o.dwbh, p.dwmch, o.ywy, o.bm, sum(o.hsje), sum(o.yisfje)
        from mxysyf o join mchk p using (dwbh)
        where (offer_to_settle.ywy <> '' and o.ywy = offer_to_settle.ywy or offer_to_settle.ywy = '' and o.dwbh = offer_to_settle.dwbh)
          and o.djbh like left(djbs, 1) || '%' and o.jieqing <> '是'
        group by o.djbh, o.rq, o.dwbh, p.dwmch, o.ywy, o.bm
        order by o.rq, o.djbh;
    end if;
    if not found then
        perform refuse(2, '没有可结算单据!');
    end if;
end $$;
