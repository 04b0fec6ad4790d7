-- What only the head office enters, when the branch is set so.
create or replace function refuse_branch(tab text, fdbs text default own_branch()) returns void
language plpgsql stable as $$
declare
    switch constant text := case lower(tab) when 'spkfk' then '分店是否允许建商品信息'
                                 when 'mchk' then '分店是否允许建往来单位'
                                 when 'base_info_card' then '分店是否允许建会员信息' end;
begin
    if setting('连锁控制', switch, '是') = '否'
       and not exists (select from Chain_Info_FenDian f
                       where f.fdbs = refuse_branch.fdbs and f.IsNo_ZongDian = '是') then
        perform refuse(6, replace(switch, '是否', '不') || '，请'
                          || case lower(tab) when 'base_info_card'  -- members don't come from there
                             then '管理员在系统设置的“连锁控制”里改' else '由总店建档' end);
    end if;
end $$;

-- Whichever window or function it comes from.
create or replace function leave_to_head_office() returns trigger
language plpgsql as $$
begin
    perform refuse_branch(tg_table_name);
    return null;
end $$;

do $$
declare
    tab text;
begin
    foreach tab in array '{spkfk, mchk, base_info_card}'::text[] loop
        execute format('create or replace trigger leave_to_head_office after insert on %I
                        for each statement execute function leave_to_head_office()', tab);
    end loop;
end $$;
