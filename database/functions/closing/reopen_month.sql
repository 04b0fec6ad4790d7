-- Takes the last closing back: what it has taken waits for the next one.
create or replace function reopen_month(jzhh text) returns void
language plpgsql as $$
declare
    before constant text := coalesce((select max(j.jzhh) from jzlsk j where j.jzhh < reopen_month.jzhh), '');
begin
    update splsk s set (jzhh, yjzh) = (before, '否') where s.jzhh = reopen_month.jzhh;
    update zhbuzhye j set (jzhh, yjzh) = (before, '否') where j.jzhh = reopen_month.jzhh;
    perform from mchk d order by d.dwbh collate "C" for update;
    update mchk d set yshjzh = c.shqjzh from xshymjzhk c where (c.jzhh, c.dwbh) = (reopen_month.jzhh, d.dwbh);
    update mchk d set yfjzh = c.shqjzh from gjymjzhk c where (c.jzhh, c.dwbh) = (reopen_month.jzhh, d.dwbh);
    delete from xshymjzhk c where c.jzhh = reopen_month.jzhh;
    delete from gjymjzhk c where c.jzhh = reopen_month.jzhh;
    delete from closed_stock c where c.jzhh = reopen_month.jzhh;
    delete from ymhwjzhz c where c.jzhh = reopen_month.jzhh;
    delete from jzlsk j where j.jzhh = reopen_month.jzhh;
    update maxbh m set maxbh = before where m.biaoshi = 'JZH';
end $$;
