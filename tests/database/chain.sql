-- The shops of a chain have a database each. No two of them give the same number, and those of one rise.
select mark, n, serial
from (select m.mark, s.n, branch_serial(s.n, m.mark) as serial, lag(branch_serial(s.n, m.mark)) over (partition by m.mark order by s.n) as before
      from (values ('001'), ('ABC')) m(mark), (values (1::bigint), (10000), (99999), (100000), (100036), (40000000)) s(n)) t
where length(serial) <> 5 or mark || serial ~ '^[0-9]+$' or serial <= before; -- digits alone are the head office's

update Chain_Info_FenDian set fdID = 'FDI' || mark, fdbs = mark, IsNo_ZongDian = '否' from (values ('ABC')) m(mark);
select n from unnest(array[next_number('SPH'), next_number('XSL', 'XSLLSA'), next_number('MQH')]) with ordinality n(n, place)
where n !~ (array['^SPHABC\d{5}$', '^XSLLSAABC\d{5}$', '^MQHABC\d{5}$'])[place];
