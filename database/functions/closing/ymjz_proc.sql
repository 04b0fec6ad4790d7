-- Closes a month: what was posted up to the day gets the closing's number, and the figures of goods, locations and
-- partners are carried forward. Nobody waits for it: what is posted meanwhile or later, even on that day, belongs to
-- the next closing.
create or replace function ymjz_proc(jzrq text, nian text, yue text, beizhu text default '',
                                     on_rq text default '是') returns void
language plpgsql as $$
declare
    day constant text := picked_day(jzrq);
    today constant text := to_char(now(), 'yyyy-mm-dd');
    last_one jzlsk;
    base text; -- the closing that this one adds to; after a year it has all goods itself
    number text;
begin
    if not pg_try_advisory_xact_lock(hashtext('month end')) then
        perform refuse(4, '另一台电脑正在月末结转，请稍后再看结果');
    end if;
    if day_ahead() <> '' then
        perform refuse(6, format('帐上已有 %s 的业务，服务器的日期却是 %s：请先核对服务器的日期，再重新打开月末结转', day_ahead(), today));
    elsif day > today then
        perform refuse(1, format('%s 还没有到，关帐日期请选择 %s 或以前', day, today));
    end if;
    if exists (select from jzlsk j where (j.nian, j.yue) = (ymjz_proc.nian, ymjz_proc.yue)) then
        perform refuse(3, format('%s 年 %s 月已经结转，不能重复结转', nian, yue));
    end if;
    select * into last_one from jzlsk j order by j.jzrq desc, j.jzhh desc limit 1;
    if day <= last_one.jzrq then
        perform refuse(3, format('关帐日期必须晚于上次结转日期 %s', last_one.jzrq));
    end if;

    number := next_number('JZH');
    insert into maxbh (biaoshi, maxbh) values ('JZH', number)
    on conflict on constraint maxbh_pkey do update set maxbh = excluded.maxbh;
    -- In one statement, so that it has all of a posting or nothing: its goods and what is owed for them.
    with goods as (update splsk s set yjzh = '是', jzhh = number where s.yjzh = '否' and s.rq <= day)
    update zhbuzhye j set yjzh = '是', jzhh = number where j.yjzh = '否' and j.rq <= day;
    base := coalesce(nullif(last_one.whole, ''), last_one.jzhh, '');
    if (select count(*) from jzlsk j where j.whole = base) = 11 then
        base := '';
    end if;
    insert into jzlsk (jzhh, nian, yue, jzrq, beizhu, whole) values (number, nian, yue, day, beizhu, base);
    perform close_goods(number, coalesce(last_one.jzhh, ''), base = '');
    perform close_partners(number);
end $$;
