-- Refuses a saved document that others have carried out, reviewed, withdrawn or deleted meanwhile.
create or replace function check_open(djbh text, rule S_BillPosting) returns void
language plpgsql as $$
declare
    is_open boolean;
    is_reviewed boolean;
begin
    execute format('select coalesce(h.is_zx, '''') in (''否'', ''''), to_jsonb(h) ->> ''shenhe'' = ''是'' from %I h
                    where h.djbh = $1',
                   lower(rule.headtb)) into is_open, is_reviewed using djbh;
    if is_open is distinct from true then
        perform refuse(3, format('单据 %s 已被别人执行、作废或删除，不能修改，需要时请%s', djbh, case when exists (
            select from menutab m where (m.djlx, m.functionname) = (rule.djlx, 'savecaogao')) then '保存草稿'
            else '退出后重新填写' end));
    elsif is_reviewed then
        perform refuse(3, format('单据 %s 已审核，请先撤消审核', djbh));
    end if;
end $$;
