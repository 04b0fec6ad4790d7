-- An approval that is deleted can be given anew: the stage before it is open again.
create or replace function release_approval() returns trigger
language plpgsql as $$
declare
    source constant S_BillPosting := rule_of(old.djbh_tiqu);
begin
    if source.headtb <> '' then
        execute format('update %I set is_zx = ''否'' where djbh = $1 and is_zx = ''是''',
                       lower(source.headtb)) using old.djbh_tiqu;
    end if;
    return null;
end $$;

do $$
declare
    approvals text;
begin
    foreach approvals in array array['gsp_shouyingqiye_yewushenhe', 'gsp_shouyingqiye_zhiguanshenhe',
                                     'gsp_shouyingqiye_info', 'gsp_shouyingyaopin_yewushenhe',
                                     'gsp_shouyingyaopin_zhiguanshenhe', 'gsp_shouyingyaopin_info',
                                     'gsp_bhgyp_shenpi'] loop
        execute format('create or replace trigger release_approval after delete on %I
                        for each row execute function release_approval()', approvals);
    end loop;
end $$;
