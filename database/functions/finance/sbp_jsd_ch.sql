-- Takes a settlement back under a new number: what it settled is open again, the money goes where it came from.
create or replace function SBP_jsd_ch(ndjbh text, ydjbh text, djlx text, username text default '') returns void
language plpgsql as $$
declare
    settlement cwk;
    prepaid DAT_DanWei_yfk;
begin
    if coalesce(ydjbh, '') = '' or coalesce(ndjbh, '') = '' then
        perform refuse(1, '请先选择要冲红的结算单');
    end if;
    perform lock_for_posting(ydjbh, dwbhs => array(select c.dwbh from cwk c where c.djbh = ydjbh));
    if exists (select from cwk c where c.djbh = ndjbh and c.kaipiaodjbh = ydjbh) then
        return;
    end if;
    select * into settlement from cwk c where c.djbh = ydjbh and (rule_of(c.djbh)).movement = 'settle';
    if not found then
        perform refuse(2, format('没有结算单 %s，请重新查询', ydjbh));
    elsif settlement.dj_chonghong = '是' then
        perform refuse(3, format('结算单 %s 已经冲红，不能重复冲红', ydjbh));
    end if;

    perform settle_owed(ndjbh, (select jsonb_agg(jsonb_build_object('djbh', d.djbh, 'dj_sn', d.dj_sn,
                                                                    'jiesje', -d.jiesje))
                                from DAT_js_mxls d where d.jsdjbh = ydjbh));
    perform move_money(j.jsfsid, ndjbh, -j.zengjje, -j.jiansje, j.dwbh, '结算冲红', j.ywy, j.bm, j.zph, j.beizhu)
    from zhbuzhye j join zhbuzl z using (jsfsid) where j.djbh = ydjbh and z.kind not in ('receivable', 'payable')
    order by j.RowID;
    select * into prepaid from DAT_DanWei_yfk y where y.djbh = ydjbh;
    if found then
        perform move_prepaid(prepaid.yfklx, ndjbh, prepaid.dwbh, -prepaid.yfkczje, prepaid.jsfsbh, prepaid.username,
                             '结算冲红');
    end if;

    update cwk c set dj_chonghong = '是', is_chonghong = '是' where c.djbh = ydjbh;
    settlement.djbh := ndjbh;
    settlement.kaipiaodjbh := ydjbh;
    settlement.djlx := case settlement.djbs when 'XSJ' then '241' else '141' end;
    settlement.rq := booking_day();
    settlement.zhy := '结算冲红';
    settlement.username := coalesce(nullif(SBP_jsd_ch.username, ''), settlement.username);
    settlement.hsje := -settlement.hsje;
    settlement.je := -settlement.je;
    settlement.sjsz := -settlement.sjsz;
    settlement.dj_chonghong := '是';
    insert into cwk select settlement.*;
    perform write_log(settlement.username, '结算单冲红', '冲红 ' || ydjbh, settlement.fdbs);
end $$;
