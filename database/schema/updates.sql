-- What the rows of older shops lack. This runs with every update: what people may choose otherwise afterwards is put
-- right once, under a name.
create table if not exists installed_corrections (name text primary key);
comment on table installed_corrections is 'what has been put right once in rows of older programs';

create function pg_temp.first_time(correction text) returns boolean
language plpgsql as $$
begin
    insert into installed_corrections values (correction) on conflict do nothing;
    return found;
end $$;

-- Programs that noted no names had done these.
insert into installed_corrections
select name
from installed_program
join (values ('sellers', '2027-01-01T17:40'), ('first costs', '2027-01-01T17:40'), ('shelves', '2027-01-01T17:40'),
             ('search codes', '2027-01-01T17:40'), ('limited pieces', '2027-01-01T17:40'),
             ('prescription drugs', '2027-01-01T20:45')) done(name, since) on version >= since
where not exists (select from installed_corrections);

-- Lines from before they had ids name the line that they came from by its number: it counts for the last time.
create temp view stored_lines as
select djbh, dj_sn, RowGuid from jxjhmx
union all select djbh, dj_sn, RowGuid from jxddmx
union all select djbh, dj_sn, RowGuid from gsp_jxdjmx
union all select djbh, dj_sn, RowGuid from jxdjmx
union all select djbh, dj_sn, RowGuid from dbkpcrkmx
union all select djbh, dj_sn, RowGuid from shpbskpd
union all select djbh, dj_sn, RowGuid from SmartPleaseGoodsDetail
union all select djbh, dj_sn, RowGuid from ywmxk;

do $$
declare
    lines text;
begin
    foreach lines in array '{jxjhmx, jxddmx, gsp_jxdjmx, jxdjmx, ywmxk}'::text[] loop
        execute format('update %I l set xgRowGuid = s.RowGuid from stored_lines s
                        where l.xgRowGuid = '''' and l.xgdjbh <> '''' and (s.djbh, s.dj_sn) = (l.xgdjbh, l.recnum)',
                            lines);
    end loop;
end $$;
update rec_ftphmx l set RowGuid = s.RowGuid from stored_lines s
where l.RowGuid = '' and (s.djbh, s.dj_sn) = (l.djbh, l.dj_sn);

-- Sales of the months whose pay may still be worked out know who made them.
do $$
begin
    if pg_temp.first_time('sellers') then
        update splsk l set ywyid = s.id
        from (select ZhyName, min(ZhyID) as id from S_Info_ZhiYuan group by ZhyName having count(*) = 1) s
        where l.ywyid = '' and l.ywy = s.ZhyName
          and l.rq >= to_char(date_trunc('month', localtimestamp) - interval '1 month', 'yyyy-mm-dd');
    end if;
end $$;

-- Of two people with one name, what is still owed knows whose it is.
update mxysyf o set ywyid = s.ZhyID
from cwk c join S_Info_ZhiYuan s on s.ZhyID = c.ywyid
where o.ywyid = '' and o.jieqing <> '是' and c.djbh = o.djbh and s.ZhyName = o.ywy;

-- A count on a document looked at the shelf when it was saved, as far as one knows.
update ywmxk set counted_at = extract(epoch from cast(LastModifyDateTime as timestamptz)) * 1000000
where djbh like 'CPD%' and counted_at = 0;

-- Articles from the head office had no row of stock before they came in, and new ones cost their purchase price with
-- tax.
insert into spkfjc (spid, chbdj, zhjj, fdbs) select spid, coalesce(jj, 0), coalesce(hshjj, 0), fdbs from spkfk g
where not exists (select from spkfjc f where f.spid = g.spid);
do $$
begin
    if pg_temp.first_time('first costs') then
        update spkfjc f set chbdj = g.jj
        from spkfk g where g.spid = f.spid and f.chbdj = g.hshjj and g.jj <> g.hshjj
          and not exists (select from splsk s where s.spid = f.spid);
    end if;
end $$;

-- Batches that somebody has added by hand come from themselves.
update Store_pihao_pici set pici_from = GuidPiCi where pici_from = '';

-- Nobody has ever meant to give goods away: 0.88 was meant as 88 %, and any other rate outside its limits was a slip.
update Base_Info_Card set koul = case when koul >= 0.1 and koul < 1 then koul * 100 else 100 end
where koul not between 1 and 100;
update Base_Info_YiShi set koul = case when koul >= 0.1 and koul < 1 then koul * 100 else 100 end
where koul not between 1 and 100;

-- Numbers of cards are found in capitals only. complete.sql tells two apart that are the same then.
update Base_Info_Card c set CardCode = upper(trim(CardCode))
where CardCode <> upper(trim(CardCode))
  and not exists (select from Base_Info_Card o where upper(trim(o.CardCode)) = upper(trim(c.CardCode))
                  and o.CardID <> c.CardID);
update Clinic_PatientcaseHistory_Master h set CardCode = upper(trim(CardCode))
where CardCode <> upper(trim(CardCode)) and not exists (select from Base_Info_Card c where c.CardCode = h.CardCode);
do $$
begin
    if pg_temp.first_time('patients') then
        update Clinic_PatientcaseHistory_Master h set CardID = c.CardID
        from Base_Info_Card c where c.CardCode = h.CardCode and h.CardCode <> '' and h.CardID = '';
    end if;
end $$;

-- Goods that were taken back after their invoice need a negative one.
update cwk c set is_fpwc = '否'
where c.is_fpwc = '是' and c.is_chonghong = '是'
  and exists (select from ywmxk l where l.djbh = c.djbh
              group by coalesce(nullif(l.chonghRowGuid, ''), l.RowGuid) having sum(l.shl - l.yikfapsl) <> 0);

-- Price officers had no codes, and an article's shelf stood in two places that didn't know each other.
update Base_Info_wjy o set wjyCode = 'WJ' || to_char(n.place, 'fm000')
from (select wjyID, row_number() over (order by from_mll, wjy) as place from Base_Info_wjy) n
where n.wjyID = o.wjyID and o.wjyCode = '';
do $$
begin
    if not pg_temp.first_time('shelves') then
        return;
    end if;
    insert into jwh_vs_spid (jwhID, spid)
    select j.jwhID, g.spid from spkfk g join Base_Info_jwh j on j.jwhName = g.jwh and j.beactive = '是'
    where g.jwh <> '' and not exists (select from jwh_vs_spid v where (v.jwhID, v.spid) = (j.jwhID, g.spid));
    update spkfk g set jwh = s.jwhName
    from (select distinct on (v.spid) v.spid, j.jwhName from jwh_vs_spid v join Base_Info_jwh j using (jwhID)
          order by v.spid, j.jwhCode) s
    where s.spid = g.spid and g.jwh = '';
end $$;

-- 0.88 was meant as 88 %, and sold at less than one.
update S_ConfigList set ChildItemInputValue = trim_scale(cast(ChildItemInputValue as numeric) * 100)
where ChildItemName = '会员日全场折扣扣率' and ChildItemInputValue ~ '^0?\.[1-9]\d?$';
update gsetup set shurz = trim_scale(cast(shurz as numeric) * 100)
where shezmc in ('缺省税率', '零售价最低折扣率', '零售中药最低折扣率') and shurz ~ '^0?\.(0[1-9]|[1-9]\d?)$';

-- Codes that anybody could read in the list of settings and in the log opened nothing: they are to be set anew.
update S_ConfigList set ChildItemInputValue = '' where ChildItemName = '资料隐藏授权口令'
  and ChildItemInputValue not like 'pbkdf2$%';
update S_Logs set UserOperation = '系统信息/资料隐藏授权口令' where UserOperation like '系统信息/资料隐藏授权口令:%';

-- Closings wrote down all goods twice, also those that hadn't moved.
do $$
declare
    written text[];
begin
    if to_regclass('ymjzhk_before') is null and to_regclass('ymhwjzmx_before') is null then
        return;
    end if;
    update jzlsk j set whole = y.first
    from (select jzhh, first_value(jzhh) over (partition by place / 12 order by place) as first
          from (select jzhh, row_number() over (order by jzhh) - 1 as place from jzlsk) n) y
    where y.jzhh = j.jzhh and y.first <> j.jzhh;
    foreach written slice 1 in array array[['ymjzhk_before', ''''''], ['ymhwjzmx_before', 'b.hw']] loop
        continue when to_regclass(written[1]) is null;
        execute format($f$
            insert into closed_stock (jzhh, hw, spid, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh,
                                      bqye, xshje, xsml)
            select b.jzhh, %2$s, b.spid, b.bqrsh, b.bqrj, b.cgsl, b.cgje, b.cksl, b.ckcb, b.bqxsshl, b.bqxscbje,
                   b.bqysh, b.bqye, b.xshje, b.xsml
            from %1$I b join jzlsk j using (jzhh)
            where j.whole = '' or (b.bqrsh, b.bqrj, b.cksl, b.ckcb, b.xshje, b.xsml) <> (0, 0, 0, 0, 0, 0)
            $f$, written[1], written[2]);
        execute format('drop table %I', written[1]);
    end loop;
end $$;

-- Codes that were made with another reading of a word: nobody found the goods by them.
do $$
declare
    named text[];
begin
    if not pg_temp.first_time('search codes') then
        return;
    end if;
    foreach named slice 1 in array array[['spkfk', 'spid', 'spmch'], ['mchk', 'dwbh', 'dwmch'],
                                         ['s_info_zhiyuan', 'zhyid', 'zhyname']] loop
        execute format($f$
            update %1$I t set zjm = s.code
            from (select k.%2$I as id,
                  string_agg(case when lower(l.letter) = m.wrong then m.meant else l.letter end, ''
                             order by c.place) as code
                  from %1$I k
                  cross join string_to_table(regexp_replace(k.%3$I, '\s', '', 'g'), null)
                      with ordinality as c(word, place)
                  cross join lateral (select substr(k.zjm, cast(c.place as integer), 1) as letter) l
                  left join (values ('咳', 'h', 'k'), ('长', 'z', 'c'), ('炔', 'g', 'q'), ('曾', 'c', 'z'), ('膀', 'b', 'p'),
                             ('咯', 'g', 'l'),
                                    ('弹', 'd', 't'), ('茄', 'j', 'q'), ('沈', 'c', 's'), ('蛤', 'h', 'g'), ('脯', 'p', 'f'))
                       m(word, wrong, meant) on m.word = c.word
                  where k.%3$I ~ '[咳长炔曾膀咯弹茄沈蛤脯]' and k.%3$I !~ '生长|咯血|蛤蟆'
                    and length(k.zjm) = length(regexp_replace(k.%3$I, '\s', '', 'g'))
                  group by k.%2$I) s
            where t.%2$I = s.id and t.zjm <> s.code
            $f$, named[1], named[2], named[3]);
    end loop;
end $$;

-- A credit limit below zero has always counted as none.
update mchk set xsxde = 0 where xsxde < 0;

-- Nor can less than nothing be ordered.
update SmartQuoteGoodsSumList set bhshl = 0 where bhshl < 0;

-- Nobody can type into the pay master who somebody is (carry_staff).
update DAT_ZhiYuan_Pay p
set ZhyCode = s.ZhyCode, ZhyName = s.ZhyName, zjm = s.zjm, suoshubumen = s.suoshubumen
from S_Info_ZhiYuan s
where s.ZhyID = p.ZhyID and s.beactive = '是'
  and (p.ZhyCode, p.ZhyName, p.suoshubumen) is distinct from (s.ZhyCode, s.ZhyName, s.suoshubumen);

-- Cash can always be taken (keep_cash_open).
update zhbuzl set iskzf = '是', isnode = '是', IsNo_MobilePay = '否'
where kind = 'cash' and ((iskzf, isnode) is distinct from ('是', '是') or IsNo_MobilePay = '是');

-- The partner of all that comes from nobody can't be hidden: documents name it.
update mchk set is_gsp = '是' where dwbh = 'DWI00010000' and is_gsp = '否';

-- Prescription drugs for which nobody had said so were sold freely.
update spkfk set isno_pchfxs = case when chflx = '处方药' then '是' else '否' end where coalesce(isno_pchfxs, '') = '';
-- Older programs said 否 for all of them by themselves.
do $$
declare
    drugs integer;
begin
    if not pg_temp.first_time('prescription drugs') then
        return;
    end if;
    update spkfk set isno_pchfxs = '是' where chflx = '处方药' and isno_pchfxs = '否';
    get diagnostics drugs = row_count;
    if drugs > 0 then
        perform write_log('', '商品资料', format('%s 种处方药已改为凭处方销售', drugs), own_branch());
    end if;
end $$;

-- Counts that are in the books since before their looks were noted, as far as somebody has looked earlier on a sheet
-- that is still open.
create temp view counted_lines as
select djbh, dj_sn, spid, hw, GuidPiCi, pihao, shpshl, psshl, psje, chbdj, plh, counted_at from Base_PanDian_New_mx
where IsNo_PanDian = '是'
union all select djbh, dj_sn, spid, hw, GuidPiCi, pihao, shpshl, psshl, psje, chbdj, plh, counted_at from pdmx
where pdbz = '是';
insert into looks (djbh, dj_sn, spid, hw, GuidPiCi, pihao, zhmshl, shpshl, chbdj, plh, counted_at, psshl)
select l.djbh, l.dj_sn, l.spid, l.hw, l.GuidPiCi, l.pihao, l.shpshl + l.psshl, l.shpshl,
       coalesce(round(l.psje / nullif(l.psshl, 0), 5), l.chbdj), l.plh, l.counted_at,
       case when c.djbh is not null or exists (select from splsk s
                                               where (s.djbh, s.dj_sn) = (l.djbh, l.dj_sn)) then l.psshl end
from (select * from counted_lines
      union all
      select djbh, dj_sn, spid, hw, GuidPiCi, pihao, shpshl, psshl, psje, chbdj, '', counted_at from ywmxk
      where djbh like 'CPD%') l
left join cwk c on c.djbh = l.djbh
where not exists (select from looks)
  and (l.counted_at >= (select min(o.counted_at) from counted_lines o
                        where o.counted_at > 0 and not exists (select from cwk p where p.djbh = o.djbh))
       or c.djbh is null)
  and (c.djbh is not null or exists (select from splsk s where s.djbh = l.djbh));

-- The number of its price said of a retail line what now stands in it. Some still wait to be paid.
do $$
declare
    lines text;
begin
    if not pg_temp.first_time('limited pieces') then
        return;
    end if;
    foreach lines in array '{tmp_pos_mxls, gz_pos_mxls, tmp_pos_mxls_hj, pos_mxls, retmxls}'::text[] loop
        execute format('update %I
                        set xiangoushl = case youxj when 96 then shl else xiangoushl end,
                            is_zengpin = case youxj when 98 then ''是'' else is_zengpin end
                        where (youxj = 96 and xiangoushl = 0
                               or youxj = 98 and ysje = 0 and is_zengpin = ''否'') and shl > 0', lines);
    end loop;
end $$;

-- Each till said for itself whether its bills wait for the evening, and whether the shop's own step follows. The shop
-- goes on as it has done lately.
insert into gsetup (shezdm, shezmc, quesz, shurz)
select '零售控制', name, usual, lately
from (select '零售收款后直接减库存', '是', '否'
      where exists (select from pos_mast)
         or exists (select from S_Logs where RunModuleName = '零售日清' and UserOperation !~ '：0 '
                    and OperationDate > to_char(current_date - 31, 'yyyy-mm-dd'))
      union all
      select '零售收款后执行存储过程SBP_ls_rq_zdy', '否', '是'
      from pg_proc where proname = 'sbp_ls_rq_zdy' and prosrc <> ''
        and pronamespace = current_schema()::regnamespace) s(name, usual, lately)
on conflict do nothing;

-- Tills and deliveries sold whatever lay anywhere, but for rejected goods and the very boxes that were held. A place
-- from which a shop has sold most of its goods goes on selling: only its kind was wrong.
do $$
declare
    changed record;
begin
    if pg_temp.first_time('what is for sale') then
        for changed in
            update huoweizl h set hwlx = ''
            from (select l.hw, count(*) as lines, sum(count(*)) over () as of_all from splsk l
                  where l.djbh like 'XS%' and l.rq > to_char(current_date - 31, 'yyyy-mm-dd') group by l.hw) s,
                 huoweizl old
            where s.hw = h.hw and old.hw = h.hw and h.hwlx in ('退货区', '待验区', '发货区') and s.lines * 2 > s.of_all
            returning h.huowname, old.hwlx loop
            perform write_log('', '货位资料', format('货位“%s”的库区类别“%s”已清空：这类货位的商品不再销售，而最近的销售大多从这里出库',
                                                 changed.huowname, changed.hwlx), own_branch());
        end loop;
    end if;
    if pg_temp.first_time('held numbers') then
        for changed in
            update Store_pihao_pici b set dangqzht = held.state
            from (select k.spid, h.pihao, min(h.dangqzht) as state from Store_pihao_pici h
                  join (select spid as of, spid from spkfk
                        union select zhhsp_spid, chlsp_spid from chlspdymx -- loose units are like their packs
                        union select chlsp_spid, zhhsp_spid from chlspdymx) k on k.of = h.spid
                  where h.pihao <> '' and coalesce(h.dangqzht, '') not in ('', '合格') group by k.spid, h.pihao) held,
                 spkfk g, huoweizl h
            where (b.spid, b.pihao) = (held.spid, held.pihao) and coalesce(b.dangqzht, '') in ('', '合格')
              and g.spid = b.spid and h.hw = b.hw
            returning g.spbh, g.spmch, b.pihao, h.huowname, held.state loop
            perform write_log('', '批次质量状态', format('商品“%s %s”批号 %s 的质量状态是“%s”，货位“%s”里的也不再销售', changed.spbh,
                                                   changed.spmch, changed.pihao, changed.state, changed.huowname),
                              own_branch());
        end loop;
        update removed_batches r set dangqzht = b.dangqzht from Store_pihao_pici b
        where r.pihao <> '' and (b.spid, b.pihao) = (r.spid, r.pihao) and b.dangqzht <> r.dangqzht;
    end if;
end $$;

-- Shifts and reconciliations that go on after the update have what was taken before it, too.
create function pg_temp.seconds(moment text) returns bigint
language sql as $$ select cast(extract(epoch from cast(moment as timestamp)) as bigint) $$;

do $$
declare
    since text := least(to_char(current_date - 31, 'yyyy-mm-dd'), (select max(end_rq) from ls_pos_jkdysj));
    taken text;
begin
    if pg_temp.first_time('numbers of takings') then
        foreach taken in array '{retmast, pos_mast, drawer_cash}'::text[] loop
            execute format('update %I set taking = pg_temp.seconds(rq || '' '' || ontime) where taking = 0 and rq >= $1', taken)
            using since;
        end loop;
        update retskyls set taking = pg_temp.seconds(shgshj::text) - 1 where taking = 0 and shgshj is not null;
        update ls_pos_jkdysj set taking = pg_temp.seconds(end_rq || ' ' || end_time) - 1 where taking = 0 and end_rq <> '';
    end if;
end $$;

-- Reversals took what they gave back off what the paper of the document says.
do $$
begin
    if pg_temp.first_time('payments on papers') then
        update cwk c set sjsz = j.paid
        from (select distinct on (djbh, jsfsid) djbh, jsfsid, abs(zengjje - jiansje) as paid from zhbuzhye
              order by djbh, jsfsid, plh) j
        where (c.djbh, c.jsfsid) = (j.djbh, j.jsfsid) and c.isjs = '是' and c.is_chonghong = '是';
    end if;
end $$;

-- What was given up of a document stayed taken from the one before it.
do $$
declare
    taken text[];
begin
    if not pg_temp.first_time('rests given up') then
        return;
    end if;
    update jxddmx l set zuofshl = l.shl from jxddhz h where h.djbh = l.djbh and h.is_zx = '作废';
    foreach taken slice 1 in array array[['jxjhhz', 'jxjhmx'], ['jxddhz', 'jxddmx'], ['gsp_jxdjhz', 'gsp_jxdjmx'],
                                         ['jxdjhz', 'jxdjmx'], ['cwk', 'ywmxk']] loop
        execute format($f$
            with given_back as (
                update %2$I s set yiwchsl = s.yiwchsl - r.rest, is_zx = '否'
                from (select l.xgRowGuid, sum(l.zuofshl) as rest
                      from (select xgRowGuid, zuofshl from jxddmx union all select xgRowGuid, zuofshl from gsp_jxdjmx
                            union all select xgRowGuid, zuofshl from jxdjmx) l
                      where l.xgRowGuid <> '' and l.zuofshl > 0 group by l.xgRowGuid) r
                where s.RowGuid = r.xgRowGuid
                returning s.djbh)
            update %1$I set is_zx = '否' where is_zx = '是' and djbh in (select djbh from given_back)
            $f$, taken[1], taken[2]);
    end loop;
end $$;

-- What an inspection had refused read as passed, was offered for ever, and stayed on its way.
do $$
begin
    if not pg_temp.first_time('refused at inspection') then
        return;
    end if;
    update jxdjmx set gsp_check = case when shl = 0 then '不合格' else '部分不合格' end,
                      is_zx = case when shl = 0 then '是' else is_zx end where jshshl > 0;
    update SmartQuoteGoodsSumList q set OrderGoodsState = '3已入库'
    where q.OrderGoodsState = '2已在途' and exists (select from jxddhz o where o.djbh = q.djbh)
      and not exists (select from (select spid, shl, zuofshl, yiwchsl from jxddmx
                                   union all select spid, shl, zuofshl, yiwchsl from gsp_jxdjmx
                                   union all select spid, shl, zuofshl, yiwchsl from jxdjmx) l
                      where l.spid = q.spid and l.shl - l.zuofshl - l.yiwchsl > 0);
end $$;

-- What was sold before an older program booked another purchase price for it bears its part of that, by the piece.
do $$
begin
    if pg_temp.first_time('later costs') then
        insert into later_costs
        select s.plh, sum(booked.rkje / o.shl / coalesce(u.chlxs, 1) * s.chkshl)
        from ywmxk l
        join ywmxk o on o.RowGuid = l.xgRowGuid and o.shl > 0
        join splsk booked on (booked.djbh, booked.dj_sn, booked.spid) = (l.djbh, l.dj_sn, l.spid)
        join Store_pihao_pici b on b.pici_from = o.GuidPiCi
        left join chlspdymx u on (u.zhhsp_spid, u.chlsp_spid) = (o.spid, b.spid)
        join splsk s on (s.spid, s.GuidPiCi) = (b.spid, b.GuidPiCi) and s.plh < booked.plh and s.chkshl <> 0
        where left(l.djbh, 3) in (select p.djbs from S_BillPosting p where (p.movement, p.owed) = ('price', 'yfye'))
        group by s.plh;
    end if;
end $$;

-- Older programs took what a simulated platform says for the truth.
update spkfk set msfx_ProductCode = '', drug_ent_base_info_id = '', msfx_IsNo_HintTraceCode = '否'
where drug_ent_base_info_id = '1' and pkg_spec_crit = '20片';
delete from msfx_Goods where (physic_name, drug_ent_base_info_id) = ('示例药品', '1');
update mchk set ref_ent_id = '', ent_id = '' where ref_ent_id = '0123456789abcdef0123456789abcdef';
update Chain_Info_FenDian set ref_ent_id = '', ent_id = '' where ref_ent_id = '0123456789abcdef0123456789abcdef';

-- The price of a purchase that was taken back stayed the usual one where there was none before.
do $$
begin
    if pg_temp.first_time('prices taken back') then
        update spkfjc f set zhjj = coalesce(g.hshjj, 0)
        from spkfk g
        where g.spid = f.spid
          and f.spid in (select l.spid from ywmxk l where l.djbh like 'JHA%' and l.is_chonghong = '是' and l.shl > 0
                           and round(l.hshj, 4) = round(f.zhjj, 4))
          and not exists (select from ywmxk l where l.spid = f.spid and l.djbh like 'JHA%' and l.is_chonghong <> '是');
    end if;
end $$;

-- Files of the shared folder name it, so that they are found when the shop chooses another one.
do $$
declare
    folder text;
begin
    select rtrim(trim(s.shurz), '/') || '/file' into folder from gsetup s
    where (s.shezdm, s.shezmc) = ('服务器图片管理', '图片存储路径') and trim(s.shurz) like '/%';
    if folder is null or not pg_temp.first_time('folders of files') then
        return;
    end if;
    update S_PictureLibrary_File f set PictureName = regexp_replace(f.PictureName, '^.*[/\\]', ''), PicturePath = folder
    where f.PictureName <> '' and f.PicturePath not like '/%'
      and not exists (select from S_StoredFile s where s.FileName = regexp_replace(f.PictureName, '^.*[/\\]', ''));
    update S_InfoFileLibrary f set InfoFileName = folder || '/' || regexp_replace(f.InfoFileName, '^.*[/\\]', '')
    where f.InfoFileName <> '' and f.InfoFileName not like '/%/file/%'
      and not exists (select from S_StoredFile s where s.FileName = regexp_replace(f.InfoFileName, '^.*[/\\]', ''));
end $$;
