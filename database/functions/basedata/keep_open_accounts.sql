-- A partner who owes or is owed something isn't deleted, nor while an order or a delivery of his is open, nor the one of
-- all that comes from nobody. Postings hold the partner: what they leave is seen here. What a head office has deleted stays
-- in a branch that has accounts with him.
create or replace function keep_open_accounts() returns trigger
language plpgsql set search_path = public as $$
declare
    open constant text[] := array(select djbh from jxddhz where (dwbh, is_zx) = (old.dwbh, '否')
                                  union all select djbh from gsp_jxdjhz where (dwbh, is_zx) = (old.dwbh, '否')
                                  union all select djbh from jxdjhz h where (dwbh, is_zx) = (old.dwbh, '否')
                                    and exists (select from jxdjmx l where l.djbh = h.djbh and l.is_zx <> '是') order by 1);
begin
    if old.dwbh = 'DWI00010000' or open <> '{}'
       or old.yshye <> 0 or old.yfye <> 0 or old.xsyfkye <> 0 or old.cgyfkye <> 0 then
        if current_setting('session_replication_role') = 'replica' then
            new.beactive := old.beactive;
            return new;
        end if;
        perform refuse(6, case when old.dwbh = 'DWI00010000' then format('“%s”是系统自己用的，不能删除!', old.dwmch)
                               when open = '{}' then '这家单位还有应收、应付或预付款余额，结清以后才能删除!'
                               else format('“%s”还有 %s 张单据没有执行完，先执行或删除它们，再删除单位：%s',
                                           old.dwmch, cardinality(open), array_to_string(open[:5], '、')) end);
    end if;
    return new;
end $$;

create or replace trigger keep_open_accounts before update of beactive on mchk
for each row when (new.beactive = '清' and old.beactive <> '清') execute function keep_open_accounts();
alter table mchk enable always trigger keep_open_accounts;
