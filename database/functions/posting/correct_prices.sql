-- Once all that was traded at the last price has got another one, that is the last price.
create or replace function correct_prices(rule S_BillPosting, head jsonb, lines jsonb[]) returns void
language plpgsql as $$
declare
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
    corrected record;
begin
    for corrected in
        select t.spid, round(line_number(l, case when reversal then 'nhshj' else 'yhshj' end), 4) as before, n.price,
               round(n.price / (1 + t.shlv / 100), 5) as net
        from unnest(lines) l join ywmxk t on t.RowGuid = l ->> 'xgrowguid' and t.shl = abs(line_number(l, 'shl'))
        cross join lateral (select line_number(l, case when reversal then 'yhshj' else 'nhshj' end) as price) n
    loop
        if rule.partner = 'supplier' then
            update spkfjc f set zhjj = corrected.price where f.spid = corrected.spid and round(f.zhjj, 4) = corrected.before;
        else
            update tejia t set (lasthshsj, lastshj) = (corrected.price, corrected.net)
            where (t.dwbh, t.spid) = (head ->> 'dwbh', corrected.spid) and round(t.lasthshsj, 4) = corrected.before;
        end if;
    end loop;
end $$;
