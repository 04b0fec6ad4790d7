-- What a shop sets up for good: settings, offers, prices, rights, and the papers that no document type knows. Whoever
-- writes there, through whichever window, hears what has changed, and her client logs it (ChangeWatch).
create or replace function name_of(col text, id text) returns text
language plpgsql stable as $$
begin
    return coalesce(case col
        when 'spid' then (select spbh || ' ' || spmch from spkfk where spid = id)
        when 'zhyid' then (select ZhyName from S_Info_ZhiYuan where ZhyID = id)
        when 'jsid' then (select jsname from S_Info_JueSe where jsID = id)
        when 'qxid' then (select qxname from S_Info_QuanXian where qxID = id)
        when 'gnbh' then (select gnmch from S_FunctionModuleList where gnbh = id)
        when 'caozuoid' then (select CaoZuoName from S_Info_CaoZuo where CaoZuoID = id)
        when 'bzid' then (select bzname from Info_banzu where bzID = id)
        when 'fdbs' then (select fdmch from Chain_Info_FenDian where fdbs = id)
        when 'dwbh' then (select dwmch from mchk where dwbh = id)
        when 'hw' then (select huowname from huoweizl where hw = id)
        when 'jwhid' then (select jwhName from Base_Info_jwh where jwhID = id)
    end, id);
end $$;

create or replace function tell_change() returns trigger
language plpgsql as $$
declare
    booked constant text[] := string_to_array('lastmodifydatetime yishj ye jifen bendianjifen ljczje ljcashmoney '
                              'ljgivemoney ljjf ljxfe bqye yshye yfye xsyfkye cgyfkye yshjzh yfjzh', ' '); -- by sales
    before constant jsonb := coalesce(to_jsonb(old), '{}') - booked;
    now constant jsonb := coalesce(to_jsonb(new), '{}') - booked;
    named text;
    secret constant text := '密码|密钥|口令|对外接口|app_?id|key|TYSHXYDM|_sn$|^rsa:|^pbkdf2';
    changes text;
begin
    if before = now then
        return null;
    end if;
    named := (select string_agg(name_of(col, (before || now) ->> col), ' ' order by place)
              from unnest(string_to_array(tg_argv[0], ' ')) with ordinality as n (col, place));
    if tg_op = 'UPDATE' then
        select string_agg(case when named ~* secret or key ~* secret or before ->> key ~ secret or value ~ secret
                               then caption || '已修改'
                               else format('%s“%s”改为“%s”', caption, left(before ->> key, 60), left(value, 60)) end, '、')
        into changes
        from jsonb_each_text(now)
        join lateral (select trim(chnname) as caption from fldlist
                      where lower(fdname) in (key, tg_table_name || '.' || key) order by length(fdname) desc limit 1) f on true
        where value is distinct from before ->> key;
    end if;
    perform pg_notify('changed', left(concat_ws(' ', case tg_op when 'INSERT' then '增加:' when 'DELETE' then '删除:' else '修改:' end,
                                                named, changes), 1500));
    return null;
end $$;

do $$
declare
    told record;
begin
    for told in select * from (values
        ('gsetup', 'shezdm shezmc'), ('s_configlist', 'rootitemname childitemname'), ('s_configmobilepay', 'payname'),
        ('s_configpay_shouqianba', 'clientid'), ('base_coderule', 'remark'), ('s_report', 'reportname'),
        ('s_info_flfahz', 'flfaname'), ('s_info_flfamx', 'flcode flname'),
        -- offers, prices and points
        ('cuxfahz', 'cxfabh cxfamch'), ('cuxfamx', 'cxfabh spid'), ('cuxfahz_save', 'cxfabh cxfamch'), ('cuxhyr', 'hyr'), ('cuxhyrspmx', 'spid'),
        ('cuxiao_jfbs_rule', 'fanganname jfbs_jfr jfbs_fjfr'), ('cuxiao_jfbs_zdyspmx', 'spid jfbs_jfr jfbs_fjfr'),
        ('cuxiao_jfr', 'jfr'), ('hyxgspmx', 'spid cxjg'), ('promotion_hyxg', 'spid cxjg'),
        ('retail_promotion_meetmoney', 'promotionname meetmoney subtractmoney discountrate'),
        ('chain_shangpin_pricelist', 'fdbs spid lshj'), ('chlspdymx', 'zhhsp_spid chlsp_spid chlxs'),
        ('jwh_vs_hw', 'hw jwhid'), ('jwh_vs_spid', 'spid jwhid'),
        -- people, money and rights
        ('base_info_card', 'cardcode cardname'), ('mchk', 'danwbh dwmch'), ('zhbuzl', 'jsfsbh jsfsmch'),
        ('lsz_account', 'accountname'), ('lsz_baseinfo', 'baseinfovalue'),
        ('lsz_moneytable', 'moneyserial moneyuser moneyin moneyout'),
        ('s_juese_userlist', 'zhyid jsid'), ('s_juese_quanxianlist', 'jsid qxid'), ('s_quanxian_functionlist', 'qxid gnbh'),
        ('s_permissionlist_gnbh_caozuo', 'qxid gnbh caozuoid'), ('chain_info_fendian', 'fdbs fdmch'),
        ('chain_fendianvsbanzu', 'fdbs bzid rwl'), ('chain_fendianvszhiyuan', 'fdbs zhyid'),
        -- papers
        ('s_infofilelibrary', 'objectname certificatename'),
        ('dat_zhiyuan_paysheetmaster', 'djbh paysheetname'), ('dat_danwei_yfk', 'djbh dwbh yfkczje'),
        ('dat_invoicemaster', 'djbh invoiceno je'), ('fapiaogl', 'djbh fapiaoh je'), ('wlglhz', 'lshh'),
        ('smartstockoutregistermaster', 'djbh'), ('smartpleasegoodsmaster', 'djbh'), ('gsp_info_fangan', 'fanganname'),
        ('gsp_chlyh_hz', 'djbh'), ('gsp_zhdyh_hz', 'djbh'), ('gsp_kcyh_hz', 'djbh'), ('gsp_jxqcx_hz', 'djbh'),
        ('gsp_bhgyp_hz', 'djbh'), ('dat_dzjgm', 'datacode'),
        ('clinic_patientcasehistory_master', 'chfdjbh cardcode'), ('zycf_shpzb', 'zycf_name')) as t (name, named_by) loop
        execute format('create or replace trigger tell_change after insert or update or delete on %I '
                       'for each row execute function tell_change(%L)', told.name, told.named_by);
    end loop;
end $$;

create or replace trigger tell_change after update on spkfk for each row
when ((new.lshj, new.huiytj, new.huiytj2, new.huiytj3, new.is_hysp, new.is_tjsp, new.MaxSaleVolume, new.kcsx, new.kcxx)
      is distinct from (old.lshj, old.huiytj, old.huiytj2, old.huiytj3, old.is_hysp, old.is_tjsp, old.MaxSaleVolume,
                        old.kcsx, old.kcxx))
execute function tell_change('spid');

create or replace trigger tell_change after update on hwsp for each row when (new.zdshj is distinct from old.zdshj)
execute function tell_change('hw spid');
