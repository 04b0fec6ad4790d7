-- What was deleted or switched off while a document, a bill or a count was open isn't posted to, whichever way it comes.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/till.sql
\ir posting/expect.sql
\o /dev/null
select dwbh as partner from mchk where dwbh <> 'DWI00010000' order by dwbh limit 1 \gset
update mchk set xsxde = 0;
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
update S_ConfigList set ChildItemInputValue = '否' where ChildItemName = '允许零售负库存';
update gsetup set shurz = '是' where shezmc = '启用商品自动拆零';
update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用商品自动拆零';
insert into spkfk (spid, spbh, spmch, dw, lshj, hshjj, shlv, jingd, gsp_yshshx) values
    ('SPT1', 'T1', '试品', '片', 10, 5, 13, '经销', '普通药品'), ('SPT2', 'T2', '试品整盒', '盒', 90, 45, 13, '经销', '普通药品');
insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs) values ('SPT2', 'SPT1', 10);
insert into huoweizl (hw, hwbh, huowname, fdbs) values ('HWT1', 'HWT1', '试品柜', 'WWW');
select save('130', '{"dwbh": "DWI00010000"}',
            '[{"spid": "SPT1", "shl": 9, "hshj": 5, "hw": "HWI00000001", "pihao": "P1"},
    {"spid": "SPT1", "shl": 9, "hshj": 5, "hw": "HWT1", "pihao": "P1"}, {"spid": "SPT2", "shl": 1, "hshj": 45,
    "hw": "HWI00000001", "pihao": "P2"}]');
select CardID as card, CardCode as code from Base_Info_Card where beactive = '是' order by CardID limit 1 \gset

-- A way in, while `off` happens: goods and card are chosen before it, what is posted comes after.
create function attempt(way text, off text, partner text, card text) returns text
language plpgsql as $$
declare
    goods constant jsonb := '[{"spid": "SPT1", "shl": 1, "hshj": 20, "hw": "HWT1", "diaorsl": 1, "diaorje": 5}]';
    head constant jsonb := jsonb_build_object('dwbh', partner, 'hw', 'HWT1', 'dchw', 'HWI00000001', 'drhw', 'HWT1',
                                              'duifbsh', partner);
    bill constant text := open_bill();
begin
    perform scan(bill, 'T1', 1);
    execute off;
    case way
    when 'till' then
        perform pay(bill, card => (select CardCode from Base_Info_Card where CardID = attempt.card));
    when 'till by bank' then
        perform pay(bill, '{"银行转账": 5}');
    when 'paid ahead' then
        perform SBP_dwyfkls(partner, '', '销售预付款', '102', 60, '测试');
    when 'card' then
        perform move_card(card, 'LCZ1', '充值', 5);
    when 'transfer' then
        perform save('314', head, jsonb_build_array(goods -> 0 || '{"hw": "HWI00000001", "dbje": 5}'));
    when 'paid at once' then
        perform save('120', head || '{"isjs": "是", "sjsz": 20, "jsfsbh": "102"}', goods);
    else
        perform save(way, head, goods);
    end case;
    raise exception 'went through';
exception when others then
    return sqlerrm;
end $$;
\o
select way, off, before, now
from (values
    ('100', 'goods'), ('120', 'goods'), ('220', 'goods'), ('352', 'goods'), ('transfer', 'goods'), ('till', 'goods'),
    ('100', 'partner'), ('120', 'partner'), ('220', 'partner'), ('paid ahead', 'partner'),
    ('120', 'place'), ('220', 'place'), ('352', 'place'), ('transfer', 'place'),
    ('till', 'its place'), ('till', 'card'), ('card', 'card'), ('till by bank', 'book'), ('paid at once', 'book'), ('paid ahead', 'book')) w(way, off)
cross join attempt(way, 'select', :'partner', :'card') before
cross join attempt(way, case off
    when 'goods' then 'update spkfk set beactive = ''否'' where spid = ''SPT1'''
    when 'partner' then format('update mchk set beactive = ''否'' where dwbh = %L', :'partner')
    when 'place' then 'update huoweizl set beactive = ''否'' where hw = ''HWT1'''
    when 'its place' then 'update huoweizl set beactive = ''否''
                           where hw in (select hw from tmp_pos_mxls where spid = ''SPT1'')'
    when 'card' then format('update Base_Info_Card set beactive = ''否'' where CardID = %L', :'card')
    else 'update zhbuzl set isno_yfk = ''否'', iskzf = ''否'' where jsfsbh = ''102''' end, :'partner', :'card') now
where before <> 'went through' or now !~ '停用|不能收付款|不能用于预付款';

-- The last pack can't be sold whole and in pieces.
\o /dev/null
create function sell(packs numeric, pieces numeric) returns void
language plpgsql as $$
declare
    bill constant text := open_bill();
begin
    perform scan(bill, 'T2', packs), scan(bill, 'T1', pieces), SBP_ls_ChaiLing_ShouKuan('810', bill, 'LSA', 'WWW'),
        pay(bill);
end $$;
select refused('select sell(1, 19)', '5', '除本单销售的以外只有 0 盒');
select sell(1, 18);
select after('a pack and what is loose');

-- Of two packs the one is opened that the bill doesn't sell whole.
select save('130', '{"dwbh": "DWI00010000"}',
            '[{"spid": "SPT2", "shl": 1, "hshj": 45, "hw": "HWI00000001", "pihao": "P3", "sxrq": "2090-01-01"},
    {"spid": "SPT2", "shl": 1, "hshj": 45, "hw": "HWI00000001", "pihao": "P4", "sxrq": "2091-01-01"}]');
select open_bill() as bill \gset
select scan(:'bill', 'T2', 1), scan(:'bill', 'T1', 10), spread_till_lines(:'bill'),
       SBP_ls_ChaiLing_ShouKuan('810', :'bill', 'LSA', 'WWW');
select expect('opened', (select pihao from Store_pihao_pici where spid = 'SPT2' and shl = 0 and pihao <> 'P2'),
              'P4'::text);
select pay(:'bill');

-- Units that nobody could sell any more swallow no pack.
select save('130', '{"dwbh": "DWI00010000"}',
            '[{"spid": "SPT2", "shl": 1, "hshj": 45, "hw": "HWI00000001", "pihao": "P2"}]');
select refused($c$update spkfk set beactive = '清' where spid = 'SPT2'$c$, '6', '还有库存');
update spkfk set beactive = '否' where spid = 'SPT1';
select expect('packs opened', split_pack('SPT2', 1), 0.0);
\o
select * from faults;
