-- The last day in the books that hasn't come yet, else empty. Either the server's clock was ahead, or it is behind now.
create or replace function day_ahead() returns text
language plpgsql stable as $$
declare
    last_day constant text := greatest((select max(s.rq) from splsk s),
                                       (select max(j.rq) from zhbuzhye j where j.yjzh = '否'), -- goods may wait
                                       (select max(j.jzrq) from jzlsk j));
begin
    return case when last_day > to_char(now(), 'yyyy-mm-dd') then last_day else '' end;
end $$;
