-- Takes what has to be ordered of a class into the requisition being written. ALL = everything, WFL = goods without a
-- class.
create or replace function SPSmart_PleaseGoodsImport(clientid text, FlCode text, fdbs text default '',
                                                     mkbh text default 'A', out strresult text)
language plpgsql as $$
declare
    taken integer;
begin
    delete from temp_PleaseGoodsDetail t where t.clientid = SPSmart_PleaseGoodsImport.clientid;
    insert into temp_PleaseGoodsDetail (clientid, spmch, spid, spbh, shpgg, dw, shengccj, bhshl, beizhu)
    select SPSmart_PleaseGoodsImport.clientid, q.spmch, q.spid, q.spbh, q.shpgg, q.dw, q.shengccj, q.bhshl, q.beizhu
    from SmartQuoteGoodsSumList q
    where q.OrderGoodsState = '1未订货' and (FlCode = 'ALL' or FlCode = 'WFL' and q.gsp_yshshx = ''
                                          or q.gsp_yshshx = FlCode);
    get diagnostics taken = row_count;
    strresult := format('已导入 %s 种请货商品', taken);
end $$;
