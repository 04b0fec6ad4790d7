-- What is taken back leaves no last price behind: the one before it counts again, for a goods that wasn't bought before
-- the one that it was entered with.
create or replace function forget_prices(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql as $$
declare
    wrong record;
    last record;
begin
    for wrong in select distinct l.spid, round(l.hshj, 4) as price from unnest(lines) l loop
        select p.price as hshj, net_of_tax(p.price, y.shlv, 5) as dj into last
        from (select y.djbh, y.dj_sn, y.shlv
              from ywmxk y join cwk c using (djbh) join S_BillPosting b on b.djlx = c.djlx
              where y.spid = wrong.spid and y.hshj > 0 and y.shl > 0 and y.is_chonghong <> '是'
                and y.RowGuid <> all (array(select l.chonghRowGuid from unnest(lines) l))
                and (b.movement, b.partner, b.promotes, b.isreturn)
                    = (rule.movement, rule.partner, rule.promotes, false)
                and (rule.partner = 'supplier' or c.dwbh = head ->> 'dwbh')
              order by c.rq desc, y.djbh desc, y.dj_sn desc limit 1) y
        cross join lateral agreed_prices(y.djbh, y.dj_sn) p order by p.quantity desc limit 1;
        if rule.partner = 'supplier' then
            update spkfjc f set zhjj = coalesce(last.hshj, g.hshjj, 0)
            from spkfk g
            where g.spid = f.spid and f.spid = wrong.spid and (last.hshj is null or round(f.zhjj, 4) = wrong.price);
        elsif rule.promotes then
            update tejia_cx t set (lasthshsj, lastshj) = (coalesce(last.hshj, 0), coalesce(last.dj, 0))
            where (t.dwbh, t.spid) = (head ->> 'dwbh', wrong.spid)
              and (last.hshj is null or round(t.lasthshsj, 4) = wrong.price);
            delete from tejia_cx t where (t.dwbh, t.spid) = (head ->> 'dwbh', wrong.spid) and t.lasthshsj = 0;
        else
            update tejia t set (lasthshsj, lastshj) = (coalesce(last.hshj, 0), coalesce(last.dj, 0))
            where (t.dwbh, t.spid) = (head ->> 'dwbh', wrong.spid)
              and (last.hshj is null or round(t.lasthshsj, 4) = wrong.price);
            delete from tejia t where (t.dwbh, t.spid) = (head ->> 'dwbh', wrong.spid) and t.lasthshsj = 0;
        end if;
    end loop;
end $$;
