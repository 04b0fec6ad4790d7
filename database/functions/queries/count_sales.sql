-- Writes beside the stock how many pieces of each article the tills have sold in the last week, month and year. The goods
-- change one after the other in the order in which postings lock them: a till waits for a moment, never in a circle.
create or replace function count_sales() returns void
language plpgsql as $$
declare
    sold record;
begin
    for sold in
        select k.spid, s.week, s.month, s.year
        from spkfjc k
        left join (select spid, sum(shl) filter (where rq >= to_char(current_date - 7, 'yyyy-mm-dd')) as week,
                          sum(shl) filter (where rq >= to_char(current_date - interval '1 month', 'yyyy-mm-dd')) as month,
                          sum(shl) as year
                   from sold_lines
                   where rq between to_char(current_date - interval '1 year', 'yyyy-mm-dd')
                                and to_char(current_date, 'yyyy-mm-dd')
                   group by spid) s on s.spid = k.spid
        where (k.zhouxl, k.yuexl, k.nianxl)
              is distinct from (coalesce(s.week, 0), coalesce(s.month, 0), coalesce(s.year, 0))
        order by k.spid collate "C" loop
        update spkfjc f
        set (zhouxl, yuexl, nianxl) = (coalesce(sold.week, 0), coalesce(sold.month, 0), coalesce(sold.year, 0))
        where f.spid = sold.spid;
    end loop;
end $$;
