-- What the shop sells. A code begins with its class; units of split packs begin with 9.
create temp table new_goods (
    spbh text, sptm text, spmch text, suming text, zjm text, shpgg text, dw text, jixing text, shengccj text,
    shpchd text, pizhwh text, hshjj numeric, lshj numeric, huiytj numeric, shlv numeric, chflx text, gsp_yshshx text,
    businessscope text, isno_pchfxs text, yp_zhucang text, yp_yhfs text, jwh text, is_hysp text, is_tjsp text,
    MaxSaleVolume numeric);
\copy new_goods from 'goods.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into spkfk (
    spid, spbh, sptm, spmch, suming, zjm, shpgg, dw, jixing, shengccj, zhucr, shpchd, pizhwh, shlv, hshjj, jj, lshj,
    hshsj, shj, huiytj, huiytj2, huiytj3, chflx, gsp_yshshx, businessscope, leibie, isno_pchfxs, yp_zhucang, yp_yhfs,
    jwh, is_hysp, is_tjsp, MaxSaleVolume, IsNo_Card_zhksp, is_gsp, isno_chail, jingd, chbjs, gsp_zhdyhqdshj,
    gsp_zhdyhqdly, gsp_zhdyhyhzhd, kcsx, kcxx, fdbs, GuidLock, FlfaID, FlCodeNameLevel_0, FlCodeNameLevel_1)
select key, spbh, sptm, spmch, suming, zjm, shpgg, dw, jixing, shengccj, shengccj, shpchd, pizhwh, shlv,
       hshjj, round(hshjj / (1 + shlv / 100), 5), lshj, lshj, round(lshj / (1 + shlv / 100), 5),
       huiytj, case is_hysp when '是' then round(lshj * 0.93, 2) else lshj end,
       case is_hysp when '是' then round(lshj * 0.9, 2) else lshj end, chflx, gsp_yshshx, businessscope,
       substring(businessscope from '第.类(?=医疗器械)'), isno_pchfxs, yp_zhucang, yp_yhfs, jwh, is_hysp, is_tjsp,
       MaxSaleVolume, case when gsp_yshshx in ('普通药品', '中药', '医疗器械', '非药品') then '是' else '否' end,
       case when businessscope in ('保健食品', '预包装食品', '化妆品', '日用百货') then '否' else '是' end,
       case when spbh like '99%' then '是' else '否' end, '经销', '加权移动',
       case yp_yhfs when '重点养护' then to_char(current_date, 'yyyy-mm-dd') else '' end,
       case when yp_yhfs <> '重点养护' then '' when spbh like '99%' then '拆零药品'
            when yp_zhucang like '%冷%' then '冷藏药品' else '特殊管理药品' end,
       case yp_yhfs when '重点养护' then '效期' else '' end,
       case when dw = '克' then 5000 when lshj > 300 then 5 when lshj > 60 then 20 else 100 end,
       case when dw = '克' then 300 when lshj > 60 then 1 else 5 end,
       'WWW', key, coalesce(c.ID, ''), coalesce(top.FlName, c.FlName, ''),
       case when top.ID is null then '' else c.FlName end
from (select 'SPH' || lpad(row_number() over (order by spbh)::text, 8, '0') as key, * from new_goods) n
left join S_Info_Flfamx c on c.FlfaCode = 'spkfk' and c.FlCode = left(spbh, length(spbh) - 4)
left join S_Info_Flfamx top on top.ID = c.PID;

create temp table new_split (whole text, loose text, units numeric);
\copy new_split from 'split-packs.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs, fdbs)
select w.spid, l.spid, units, 'WWW' from new_split join spkfk w on w.spbh = whole join spkfk l on l.spbh = loose;

drop table new_goods, new_split;
