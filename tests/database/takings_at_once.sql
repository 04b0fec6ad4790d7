-- A reconciliation that is printed while a customer pays has his money, too: the next one doesn't ask for it any more.
\o /dev/null
create extension dblink;
select dblink_connect(who, format('dbname=%s host=%s user=%s', current_database(), current_setting('unix_socket_directories'), current_user))
from unnest('{till,monitor}'::text[]) who;
select dblink_exec('till', 'begin');
select * from dblink('till', $$select take_cash('D1', 20, '收回欠款', '管理员')$$) t(done text);
select dblink_send_query('monitor', 'select takings_until()');
select pg_sleep(0.3);
\o
select 'the money on its way is left out' where dblink_is_busy('monitor') = 0;
\o /dev/null
select dblink_exec('till', 'commit');
\o
select 'other money', c.* from dblink_get_result('monitor') r(until bigint) join drawer_cash c on c.taking >= r.until;
