-- A row of the till's goods and batch lists. It goes into the bill line by name: null leaves what is there.
create type SPRetail_SelectInfo_row as (
    spid text, spbh text, spmch text, shpgg text, shpchd text, shengccj text, dw text,
    lshj numeric, huiytj numeric, zhkj numeric, is_hysp text, is_zhksp text, IsNo_Card_zhksp text, is_tjsp text,
    gsp_yshshx text, chflx text, jingd text, shlv numeric, MaxSaleVolume numeric, huiytj2 numeric, huiytj3 numeric,
    GuidPiCi text, pihao text, sxrq text, hw text, 批次数量 numeric, CurrentState text, isno_pchfxs text, kcshl text,
    msfx_IsNo_HintTraceCode text, msfx_ProductCode text, drug_ent_base_info_id text, huowname text);

-- Finds what was scanned or typed at a till: goods for spbh, the batches of a goods for pihao.
create or replace function SPRetail_SelectInfo(
    SelectItem text, InputParam text, spid text default '', djlx text default '', djbs text default '',
    ktid text default '', fdbs text default '', mkbh text default 'A') returns setof SPRetail_SelectInfo_row
language plpgsql stable set plan_cache_mode = force_generic_plan as $$
declare
    typed constant text := left(trim(coalesce(InputParam, '')), 200); -- nobody types more, and comparing it takes long
    goods text[];
begin
    if lower(SelectItem) = 'pihao' then
        return query
        select null, null, null, null, null, null, null, cast(null as numeric), cast(null as numeric),
               cast(null as numeric), null, null, null, null, null, null, null, cast(null as numeric),
               cast(null as numeric), cast(null as numeric), cast(null as numeric),
               b.GuidPiCi, b.pihao, b.sxrq, b.hw, b.shl, b.state, null, null, null, null, null,
               (select h.huowname from huoweizl h where h.hw = b.hw)
        from till_batches(spid, typed) b;
    elsif lower(SelectItem) = 'spbh' then
        goods := goods_of_code(typed);
        return query
        select * from till_goods(case when goods = '{}' then search_goods(typed) else goods end, fdbs) g
        order by cast(g.kcshl as numeric) > 0 desc, g.spbh collate "C";
    end if;
end $$;
