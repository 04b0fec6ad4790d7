-- What came back at once with a reversal, negative: the parts of its lines in what was paid for the document, which
-- pay_document has spread in this order.
create or replace function paid_back(reversal text) returns numeric
language sql stable as $$
    with parts as (
        select l.RowGuid, least(l.due, greatest(abs(c.sjsz) - coalesce(sum(l.due) over before, 0), 0)) as part
        from cwk c
        cross join lateral (select y.RowGuid, y.dj_sn, y.hsje * sign(sum(y.hsje) over ()) as due from ywmxk y
                            where y.djbh = c.djbh and coalesce(y.chonghdjbh, '') = '') l
        where c.djbh = reversed_document(reversal) and c.isjs = '是'
        window before as (order by l.due, l.dj_sn rows between unbounded preceding and 1 preceding))
    select coalesce(-sum(p.part), 0) from parts p
    where p.RowGuid in (select y.chonghRowGuid from ywmxk y where y.chonghdjbh = reversal and y.chonghdjbh <> '')
$$;
