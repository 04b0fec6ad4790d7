-- Without an administrator who can log in, nobody could give rights again, however the last one would go. Of two who
-- take it from each other at once, one stays.
create or replace function keep_administrator() returns trigger
language plpgsql as $$
begin
    perform from S_JueSe_UserList u join S_Info_ZhiYuan z using (ZhyID)
    where u.jsID = 'admin' and z.beactive = '是' and z.isno_czy = '是' and trim(z.LoginName) <> ''
      and (trim(z.pass) <> '' or z.ZhyID = 'admin') limit 1 for share of u, z; -- who is asked for a first password
    if not found then
        perform refuse(1, '至少要保留一位系统管理员!');
    end if;
    return null;
end $$;

create or replace trigger keep_administrator after update or delete on S_JueSe_UserList
for each statement execute function keep_administrator();
create or replace trigger keep_administrator after update of beactive, isno_czy, LoginName or delete on S_Info_ZhiYuan
for each statement execute function keep_administrator();
