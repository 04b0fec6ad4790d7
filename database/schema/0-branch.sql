-- The branch that this database belongs to.
create or replace function own_branch() returns text
language plpgsql stable parallel safe as $$
begin
    return coalesce((select f.fdbs from Chain_Info_FenDian f where f.IsNo_BenDian = '是' limit 1), 'WWW');
end $$;
