-- Replaces a workstation's maintenance sheet, zhdyh or kcyh, by the stock that is due.
create or replace function prepare_maintenance(sheet text, way text, clientid text, FangAnCode text, FangAnName text,
                                               CheckDate text, huowname text, yhy text) returns void
language plpgsql as $$
declare
    day constant text := picked_day(CheckDate);
    place constant text := coalesce(trim(huowname), '');
begin
    if place <> '' and not exists (select from huoweizl h where h.huowname = place) then
        perform refuse(2, format('没有货位“%s”，请从列表中选择', place));
    end if;
    perform pg_advisory_xact_lock(hashtext(sheet || clientid));
    execute format('delete from temp_GSP_%1$s_mxls where clientid = $1', sheet) using clientid;
    execute format('delete from temp_GSP_%1$s_hz where clientid = $1', sheet) using clientid;
    execute format('insert into temp_GSP_%1$s_hz (clientid, FangAnCode, FangAnName, rq, huowname, yhy)
                    values ($1, $2, $3, $4, $5, $6)', sheet)
    using clientid, FangAnCode, FangAnName, day, place, yhy;
    execute format('insert into temp_GSP_%1$s_mxls (clientid, spid, spbh, spmch, shpgg, dw, shpchd, shengccj, pizhwh,
                                                    pihao, sxrq, shl, zjm, YangHuRen)
                    select $1, d.spid, d.spbh, d.spmch, d.shpgg, d.dw, d.shpchd, d.shengccj, d.pizhwh, d.pihao,
                           max(d.sxrq), sum(d.shl), d.zjm, $5
                    from due_for_maintenance($2, $3, $4) d
                    group by d.spid, d.spbh, d.spmch, d.shpgg, d.dw, d.shpchd, d.shengccj, d.pizhwh, d.pihao, d.zjm
                    order by d.spbh, d.pihao', sheet)
    using clientid, way, place, day, yhy;
    if not exists (select from gsp_stock s where place in ('', s.huowname) and s.yp_yhfs = way)
      and not temp_sheet_has_lines(sheet, clientid) then
        perform refuse(2, format('%s没有养护方式为“%s”的商品，请先在商品资料中填写养护方式', coalesce(nullif(place, ''), '全部货位'), way));
    elsif not temp_sheet_has_lines(sheet, clientid) then
        perform refuse(2, format('%s没有到期需要%s的商品', coalesce(nullif(place, ''), '全部货位'), way));
    end if;
end $$;
