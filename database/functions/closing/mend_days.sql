-- Whoever calls this has seen that the server's clock is right today: it was ahead (day_ahead). Months that haven't come
-- yet are open again, and what was booked on a day that hasn't gets that of what came next.
create or replace function mend_days() returns void
language plpgsql as $$
declare
    today constant text := to_char(now(), 'yyyy-mm-dd');
    early text;
    days jsonb;         -- by document; a bill has two numbers in the books
    place regclass;
    key text;
begin
    perform pg_advisory_xact_lock(hashtext('month end'));
    for early in select j.jzhh from jzlsk j where j.jzrq > today order by j.jzhh desc loop
        perform reopen_month(early);
    end loop;
    select coalesce(jsonb_object_agg(e.djbh, e.day), '{}') into days
    from (select b.djbh, min(b.day) as day
          from (select o.djbh, o.rq, least(today, min(o.rq) filter (where o.rq <= today)
                                                  over (order by right(o.plh, 10) desc)) as day
                from (select djbh, rq, plh from splsk where yjzh = '否'
                      union all select djbh, rq, plh from zhbuzhye where yjzh = '否') o) b
          where b.rq > today group by b.djbh) e;
    days := days || coalesce((select jsonb_object_agg(b.key, b.day)
                              from (select least(days ->> m.djbh, days ->> m.lshh, today) as day,
                                           unnest(array[m.djbh, m.lshh]) as key
                                    from sold_bills m where m.rq > today) b), '{}');
    for place, key in select c.oid, min(a.attname) filter (where a.attname <> 'rq')
                      from pg_class c join pg_attribute a on a.attrelid = c.oid and a.atttypid = 'text'::regtype
                      where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace
                        and a.attname in ('djbh', 'lshh', 'rq')
                      group by c.oid having count(*) > 1 and bool_or(a.attname = 'rq') loop
        execute format('update %s d set rq = $1 ->> d.%I where d.rq > $2 and $1 ? d.%2$I', place, key)
        using days, today;
    end loop;
    update Store_pihao_pici b set rq = today where b.rq > today;
end $$;
