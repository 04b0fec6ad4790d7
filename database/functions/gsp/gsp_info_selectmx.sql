-- A line that a quality record of the shop's own kind can have.
create type GSP_Info_SelectMX_row as (
    djbh text, spid text, spbh text, spmch text, zjm text, shpgg text, dw text, shpchd text, shengccj text, pizhwh text,
    pihao text, sxrq text, shl numeric, DaoQiTianShu integer);

-- The stock whose mnemonic contains what was typed; without a text, what the record is about. Of a zone it counts the
-- pieces that lie there.
create or replace function GSP_Info_SelectMX(
    djbs text, tmpdjbh text, FangAnCode text, FangAnName text, CheckDate text, jingren text, beizhu text, zjm text,
    username text)
returns setof GSP_Info_SelectMX_row
language sql stable as $$
    select tmpdjbh, s.spid, s.spbh, s.spmch, s.zjm, s.shpgg, s.dw, s.shpchd, s.shengccj, s.pizhwh, s.pihao, max(s.sxrq),
           sum(case when f.stock in ('', '近效期', s.hwlx) then s.shl else 0 end),
           max(to_date(left(nullif(s.expiry, ''), 7), 'yyyy-mm') + cast(right(s.expiry, 2) as integer) - 1
               - cast((select day_in(0)) as date))
    from GSP_Info_FangAn f, stock_for_record(case when coalesce(GSP_Info_SelectMX.zjm, '') = '' then f.stock
                                                  else '' end) s
    where f.djbs = GSP_Info_SelectMX.djbs and strpos(lower(s.zjm), lower(coalesce(GSP_Info_SelectMX.zjm, ''))) > 0
    group by s.spid, s.spbh, s.spmch, s.zjm, s.shpgg, s.dw, s.shpchd, s.shengccj, s.pizhwh, s.pihao
    order by s.spbh, s.pihao;
$$;
