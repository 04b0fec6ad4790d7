-- Opens one pack by hand. 666 is a warning, not a fault: there is none to open.
create or replace function SBP_ls_ChaiLing(
    zhhsp_spid text, fdbs text, mkbh text default 'A', call_id text default '', out "return" text, out strresult text)
language plpgsql as $$
begin
    "return" := call_once(call_id);
    strresult := '';
    if "return" is not null then
        return;
    end if;
    "return" := '0';
    if split_pack(zhhsp_spid, 1, fdbs) = 0 then
        "return" := '666';
        strresult := goods_label(zhhsp_spid) || case
            when exists (select from chlspdymx c join Store_pihao_pici b on b.spid = c.zhhsp_spid
                         where c.zhhsp_spid = SBP_ls_ChaiLing.zhhsp_spid and b.shl >= 1) then '的库存已锁定、过期或不在可销售的货位，不能拆零'
            when exists (select from chlspdymx c where c.zhhsp_spid = SBP_ls_ChaiLing.zhhsp_spid) then '没有库存，不能拆零，请先入库'
            else '没有对应的拆零商品，请先在“商品拆零设置”里添加' end;
    end if;
    update S_FunctionCalls c set answer = "return" where c.call_id = SBP_ls_ChaiLing.call_id;
end $$;
