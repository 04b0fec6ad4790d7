-- Makes a record of a workstation's maintenance sheet, zhdyh or kcyh. The sheet stays, with the number of the record,
-- until it has been printed.
create or replace function post_maintenance(sheet text, series text, clientid text, FangAnCode text, FangAnName text,
                                            CheckDate text, huowname text, yhy text) returns text
language plpgsql as $$
declare
    number text;
begin
    perform pg_advisory_xact_lock(hashtext(sheet || clientid));
    execute format('select djbh from temp_GSP_%s_hz where clientid = $1', sheet) into number using clientid;
    if number <> '' then
        return number;
    elsif number is null or not temp_sheet_has_lines(sheet, clientid) then
        perform refuse(1, '养护表没有明细，请先生成养护计划');
    end if;
    number := next_number(series);
    execute format('insert into GSP_%s_hz (djbh, FangAnCode, FangAnName, rq, huowname, yhy, username)
                    values ($1, $2, $3, $4, $5, $6, $6)', sheet)
    using number, FangAnCode, FangAnName, picked_day(CheckDate), huowname, yhy;
    execute format('insert into GSP_%1$s_mxls (djbh, spid, spbh, spmch, shpgg, dw, shpchd, shengccj, pizhwh, pihao,
                                               sxrq, shl, zjm, ZhiLiangZhuangKuang, YangHuCuoShi, YangHuRen, beizhu)
                    select $1, spid, spbh, spmch, shpgg, dw, shpchd, shengccj, pizhwh, pihao, sxrq, shl, zjm,
                           ZhiLiangZhuangKuang, YangHuCuoShi, YangHuRen, beizhu
                    from temp_GSP_%1$s_mxls where clientid = $2 order by RowID', sheet) using number, clientid;
    execute format('update temp_GSP_%s_hz set djbh = $1 where clientid = $2', sheet) using number, clientid;
    return number;
end $$;
