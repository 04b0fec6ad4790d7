-- The mark of a branch stays as soon as locations or documents carry it, and so does the branch. Who saves a document
-- for it holds it (check_document). Without the own shop and the head office no client starts.
create or replace function keep_used_branches() returns trigger
language plpgsql as $$
begin
    if tg_op = 'DELETE' and '是' in (old.IsNo_BenDian, old.IsNo_ZongDian) then
        perform refuse(6, '总店和本店不允许删除!');
    elsif tg_op = 'UPDATE' and old.IsNo_BenDian = '是' and new.IsNo_BenDian <> '是' then
        perform refuse(6, '这里就是本店，不能改成别的分店!');
    elsif is_branch_used(old.fdbs) then
        perform refuse(6, '这家分店已经有单据或货位，' || case tg_op when 'DELETE' then '不能删除!' else '分店标识不能再修改!' end);
    end if;
    return case tg_op when 'DELETE' then old else new end;
end $$;

create or replace trigger keep_used_branches before delete on Chain_Info_FenDian
    for each row execute function keep_used_branches();
create or replace trigger keep_used_branch_marks before update of fdbs, IsNo_BenDian on Chain_Info_FenDian
for each row when (new.fdbs <> old.fdbs or old.IsNo_BenDian = '是'
                   and new.IsNo_BenDian <> '是') execute function keep_used_branches();
