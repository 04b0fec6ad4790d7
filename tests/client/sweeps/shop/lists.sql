-- What others have prepared: maintenance of a place, a month's pay, what customers have asked for in vain.
do $$
declare
    today constant text := to_char(current_date, 'yyyy-mm-dd');
    month constant text := to_char(current_date - interval '1 month', 'yyyy-mm'); -- this one's is still to be made
begin
    perform GSP_kucunyanghu_mxls('busy', 'K1', '常规养护', today, '器械专柜', '尹小满');
    perform GSP_kucunyanghu_mxls_Tally('busy', 'K1', '常规养护', today, '器械专柜', '尹小满');
    perform GSP_zhongdianyanghu_mxls('busy', 'Z1', '重点养护', today, '冷藏柜', '尹小满');
    perform GSP_zhongdianyanghu_mxls_Tally('busy', 'Z1', '重点养护', today, '冷藏柜', '尹小满');

    insert into DAT_ZhiYuan_Pay (ZhyID, ZhyCode, ZhyName, BasePay)
    select ZhyID, ZhyCode, ZhyName, 3000 from S_Info_ZhiYuan where beactive = '是' order by ZhyID limit 3;
    perform SPZhiYuan_PaySheetCreate('busy', month, '工资表', today, today);
    perform SPZhiYuan_PaySheetSave('busy', month, '工资表', today, today);
    delete from temp_ZhiYuan_PaySheetDetail; -- nobody has it open

    insert into temp_StockoutRegisterDetail (GuidLock, dj_sn, RowGuid, spid, spbh, spmch, bhshl)
    select 'busy', row_number() over (order by spbh), spbh, spid, spbh, spmch, 10 from spkfk where spbh in ('01110006', '01110008');
    perform SPSmart_StockOutGoodsBillTally('busy', '零售部', '尹小满', today, '', '', '');
end $$;

-- Three rows for each list of the menu that the month has left empty.
create function rows_of(list text) returns bigint
language plpgsql as $$
declare
    result bigint;
begin
    execute format('select count(*) from %I', list) into result;
    return result;
end $$;

create function fill(list text) returns void
language plpgsql as $$
declare
    names text;
    texts text;
begin
    select string_agg(column_name, ', '),
           string_agg(case when column_name ~ '(rq|date)$' then '''2027-01-01'''
                           when column_name = 'beactive' then '''是'''
                           when column_name = 'fdbs' then '''WWW'''
                           when column_name ~ '(id|code|bh|bsh|guid.*)$' then '''SY'' || lpad(n::text, 4, ''0'')'
                           else '''样品''' end, ', ')
    into names, texts
    from information_schema.columns
    where table_schema = 'public' and table_name = list and data_type in ('text', 'character varying');
    execute format('insert into %I (%s) select %s from generate_series(1, 3) n', list, names, texts);
end $$;

select fill(l.table_name)
from (select distinct t.table_name from S_FunctionModuleList f
      join information_schema.tables t on t.table_name = lower(f.RunPara) and t.table_type = 'BASE TABLE') l
where rows_of(l.table_name) = 0;

drop function rows_of, fill;

-- What runs short, with a supplier and without.
select quote_goods(g.spbh, g.spid, 10, dwmch => coalesce((select d.dwmch from mchk d where d.danwbh = '01010002' and g.spbh < '01010004'), ''))
from spkfk g where g.spbh between '01010001' and '01010005';

-- Two sheets to count, one of them begun.
do $$
declare
    place record;
    sheet text;
begin
    select hw, huowname into place from huoweizl where hw = 'HWI00000001';
    for n in 1 .. 2 loop
        perform SBP_PanDian_New_GetRecords('sheet' || n, 'jwh', place.hw, '否', 'ALL');
        sheet := (select djbh_new from SBP_PanDian_New_SaveRecords('sheet' || n, to_char(current_date, 'yyyy-mm-dd'), '', '',
                                                                   place.hw, place.huowname, '否', 'ALL', 'ALL', '全部', ''));
    end loop;
    sheet := (select min(djbh) from Base_PanDian_New_hz);
    perform SBP_PanDian_Input_GetRecords(sheet, 'busy', '是');
    update temp_PanDian_Input_Records set shpshl = zhmshl - 1, psshl = 1, psje = chbdj, IsNo_PanDian = '是', PanDian_Flag = '是'
    where dj_sn <= 3;
    perform SBP_PanDian_Input_Save_pdb('busy');
    delete from temp_PanDian_Input_Records;
end $$;

update gsp_jxdjhz set piaohao = '8801', dhwd = '6.5'; -- what a delivery came with
