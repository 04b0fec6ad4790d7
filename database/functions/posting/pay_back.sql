-- What was paid at once for lines that are taken back now goes where it came from, and they are open again. Answers the
-- amount, negative.
create or replace function pay_back(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns numeric
language plpgsql as $$
declare
    paid cwk;
    settled jsonb;
    amount numeric;
begin
    select jsonb_agg(jsonb_build_object('djbh', s.djbh, 'dj_sn', s.dj_sn, 'jiesje', -s.jiesje)),
           sum(s.jiesje) into settled, amount
    from unnest(lines) l join ywmxk y on y.RowGuid = l.chonghRowGuid
    join DAT_js_mxls s on (s.jsdjbh, s.djbh, s.dj_sn) = (y.djbh, y.djbh, y.dj_sn);
    if settled is null then
        return 0;
    end if;
    perform settle_owed(head ->> 'djbh', settled);
    select * into paid from cwk c where c.djbh = head ->> 'djbh';
    perform move_payment(rule.owed, paid.jsfsid, paid.djbh, paid.dwbh, -amount, head ->> 'zhy');
    return -amount;
end $$;
