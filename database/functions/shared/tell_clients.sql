-- Clients remember what these tables say: settings, branches, what is on offer, how windows look, who may do what. Tills
-- also remember what the goods of a bill cost.
-- Whoever changes it tells them; they hear it with their next answer. They may recall() what they have asked of no
-- other table.
create or replace function tell_clients() returns trigger
language plpgsql as $$
begin
    perform pg_notify('remembered', '');
    return null;
end $$;

do $$
declare
    told text;
begin
    foreach told in array array['gsetup', 's_configlist', 'chain_info_fendian', 'huoweizl', 'cuxfahz', 'cuxfamx',
                                'cuxhyr', 'cuxhyrspmx', 'chain_shangpin_pricelist',
                                'hyxgspmx', 'promotion_hyxg', 'retail_promotion_meetmoney',
                                -- definitions
                                'djlxfa', 's_billposting', 'kbxtable', 'mxtable', 'linetab', 'menutab', 'dj_gsetup', 'zl_sel_fa',
                                'fldlist', 'tblist', 's_info_flfamx', 's_info_fielddictlist', 's_info_fieldvaluecustomsql',
                                'gridwidthtable', 's_gridcolumnwidthset', 's_gridcolumnfieldlist',
                                's_gridcolumnfieldwidthset_base', 's_gridcolumnfieldwidthset_info',
                                -- people and rights
                                's_info_zhiyuan', 'info_banzu', 'bmdoc', 's_juese_userlist', 's_juese_quanxianlist',
                                's_permissionlist_gnbh_caozuo', 's_permissionmenu', 's_mainmenu',
                                's_functionmodulelist',
                                's_info_caozuo', 's_info_gnbhvscaozuo'] loop
        execute format('create or replace trigger tell_clients after insert or update or delete or truncate on %I '
                       'for each statement execute function tell_clients()', told);
    end loop;
end $$;

-- Also what the head office has changed: a branch hears of it row by row.
create or replace trigger tell_clients after update on spkfk for each row
when ((new.lshj, new.huiytj, new.huiytj2, new.huiytj3, new.is_hysp, new.is_tjsp, new.IsNo_Card_zhksp, new.MaxSaleVolume)
      is distinct from
      (old.lshj, old.huiytj, old.huiytj2, old.huiytj3, old.is_hysp, old.is_tjsp, old.IsNo_Card_zhksp, old.MaxSaleVolume))
execute function tell_clients();
alter table spkfk enable always trigger tell_clients;
