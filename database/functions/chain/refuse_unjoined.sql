-- A shop whose backup was read back gives out numbers that others have already, until it has joined them again.
create or replace function refuse_unjoined() returns void
language plpgsql stable as $$
begin
    if exists (select from chain_lines() c where not c.is_joined) then
        perform refuse(6, '本店的数据是从备份恢复的，还没有重新接入连锁。请管理员先重新接入，再保存发往其他门店的单据');
    end if;
end $$;
