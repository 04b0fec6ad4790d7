-- Sends a requisition to another store.
create or replace function SPSmart_PleaseGoodsBillTally(clientid text, bm text, ywy text, To_fdmch text, Remark text,
                                                        UserName text, fdbs text default '', mkbh text default 'A',
                                                        call_id text default '') returns void
language plpgsql as $$
declare
    number text;
    store Chain_Info_FenDian;
    own constant Chain_Info_FenDian := (select f from Chain_Info_FenDian f where f.IsNo_BenDian = '是' limit 1);
    gone text;
begin
    perform pg_advisory_xact_lock(hashtext('quote list'));
    if call_once(call_id) is not null then
        return;
    end if;
    if not exists (select from temp_PleaseGoodsDetail t
                   where t.clientid = SPSmart_PleaseGoodsBillTally.clientid and t.bhshl > 0) then
        perform refuse(1, '没有请货商品，请先导入');
    end if;
    select * into store from Chain_Info_FenDian f where f.fdmch = To_fdmch and f.beactive = '是';
    if not found then
        perform refuse(2, format('没有发货门店“%s”，请重新选择', To_fdmch));
    elsif store.fdbs = own.fdbs then
        perform refuse(6, '不能向本店请货，请选择另一家发货门店');
    end if;
    select goods_label(t.spid) into gone from temp_PleaseGoodsDetail t
    where t.clientid = SPSmart_PleaseGoodsBillTally.clientid and t.bhshl > 0
      and not exists (select from SmartQuoteGoodsSumList q
                      where q.spid = t.spid and q.OrderGoodsState = '1未订货') limit 1;
    if gone is not null then
        perform refuse(3, gone || '已经请货或订货，请重新导入');
    end if;

    number := next_number('MQH');
    insert into SmartPleaseGoodsMaster (djbh, is_zx, rq, bm, ywy, to_fdmch, Remark, username, fdbs)
    values (number, '否', day_in(0), bm, ywy, To_fdmch, Remark, UserName, own.fdbs);
    insert into SmartPleaseGoodsDetail (djbh, dj_sn, spmch, spid, spbh, shpgg, dw, shengccj, bhshl, beizhu)
    select number, row_number() over (order by t.spmch, t.RowID), t.spmch, t.spid, t.spbh, t.shpgg, t.dw, t.shengccj,
           t.bhshl, t.beizhu
    from temp_PleaseGoodsDetail t where t.clientid = SPSmart_PleaseGoodsBillTally.clientid and t.bhshl > 0;
    insert into rec_ftphhz (djbh, djbs, fdbs, to_fdbs, to_fdmch, bm, ywy, username, rq, ontime, khbhdj, dwbh, yitiqu,
                            is_zx)
    values (number, 'MQH', own.fdbs, store.fdbs, To_fdmch, bm, ywy, UserName, day_in(0),
            to_char(clock_timestamp(), 'hh24:mi:ss'),
            coalesce((select min(h.zydengji) from huoweizl h where h.fdbs = store.fdbs and h.beactive = '是'), ''),
            coalesce((select d.dwbh from mchk d where d.dwmch = own.fdmch and d.beactive = '是' limit 1), ''), '否', '否');
    insert into rec_ftphmx (djbh, dj_sn, dj_sort, spid, spbh, spmch, shpgg, dw, beizhu, RowGuid, shl, hw)
    select d.djbh, d.dj_sn, d.dj_sn, d.spid, d.spbh, d.spmch, d.shpgg, d.dw, d.beizhu, d.RowGuid, d.bhshl,
           coalesce((select s.hw from hwsp s join huoweizl h on h.hw = s.hw
                                              where s.spid = d.spid and h.fdbs = store.fdbs
                                              order by s.hwshl desc limit 1), '')
    from SmartPleaseGoodsDetail d where d.djbh = number;

    -- What is on the list beyond that, or was reported since, still has to be ordered.
    perform shift_quoted(d.spid, d.bhshl, '1未订货', '2已在途', paper => number)
    from SmartPleaseGoodsDetail d where d.djbh = number;
    delete from temp_PleaseGoodsDetail t where t.clientid = SPSmart_PleaseGoodsBillTally.clientid;
    perform tell_shop(number);
end $$;
