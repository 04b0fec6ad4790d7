-- Once all that was traded at the last price has got another one, that is the last price.
create or replace function correct_prices(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql as $$
declare
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
    corrected record;
begin
    for corrected in
        select t.spid, round(case when reversal then l.nhshj else l.yhshj end, 4) as before, n.price,
               round(n.price / (1 + t.shlv / 100), 5) as net
        from unnest(lines) l join ywmxk t on t.RowGuid = l.xgRowGuid and t.shl = abs(l.shl)
        cross join lateral (select case when reversal then l.yhshj else l.nhshj end as price) n
    loop
        if rule.partner = 'supplier' then
            update spkfjc f set zhjj = corrected.price where f.spid = corrected.spid
              and round(f.zhjj, 4) = corrected.before;
        else
            update tejia t set (lasthshsj, lastshj) = (corrected.price, corrected.net)
            where (t.dwbh, t.spid) = (head ->> 'dwbh', corrected.spid) and round(t.lasthshsj, 4) = corrected.before;
        end if;
    end loop;
end $$;
