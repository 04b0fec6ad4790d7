-- A record of the drugs on display, of all or of one class: the quality staff fill in what they find.
create or replace function GSP_chenlieyanghu_mxls(
    tmpdjbh text, FangAnCode text, FangAnName text, CheckDate text, shpfl text default '',
    yhy text default '') returns void
language plpgsql as $$
declare
    class constant text := coalesce(trim(shpfl), '');
begin
    insert into GSP_chlyh_hz (djbh, FangAnCode, FangAnName, rq, yhy, username)
    values (tmpdjbh, FangAnCode, FangAnName, picked_day(CheckDate), yhy, yhy) on conflict do nothing;
    if not found then
        return;
    end if;
    insert into GSP_chlyh_mxls (djbh, spid, spbh, spmch, shpgg, dw, shpchd, shengccj, pizhwh, pihao, sxrq, shl, zjm,
                                YangHuRen)
    select tmpdjbh, s.spid, s.spbh, s.spmch, s.shpgg, s.dw, s.shpchd, s.shengccj, s.pizhwh, s.pihao, max(s.sxrq),
           sum(s.shl), s.zjm, yhy
    from gsp_stock s
    where s.hwlx = '陈列区' and (s.is_gsp = '是' or s.yp_yhfs <> '不需要养护') and (class = '' or strpos(s.classes, class) > 0)
    group by s.spid, s.spbh, s.spmch, s.shpgg, s.dw, s.shpchd, s.shengccj, s.pizhwh, s.pihao, s.zjm
    order by s.spbh, s.pihao;
    if not found then
        perform refuse(2, case when not exists (select from huoweizl h
                                                where h.hwlx = '陈列区') then '没有货位是陈列区，请先在“货位管理”里填写库区类别'
                               when class = '' then '陈列区没有需要养护的药品' else format('陈列区没有“%s”类的药品', class) end);
    end if;
end $$;
