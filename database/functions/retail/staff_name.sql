-- What a member of staff is called.
create or replace function staff_name(ZhyID text) returns text
language sql stable as $$
    select coalesce((select s.ZhyName from S_Info_ZhiYuan s where s.ZhyID = staff_name.ZhyID), '');
$$;
