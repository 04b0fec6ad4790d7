-- Who may see what somebody posts: the data level of that person.
create or replace function data_level(username text) returns text
language sql stable as $$
    select coalesce((select z.InfoLevel from S_Info_ZhiYuan z where z.ZhyName = username
                     order by z.beactive = '是' desc limit 1), '');
$$;
