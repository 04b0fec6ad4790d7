-- What a department bears of a correction of cost (a row of the ledger without goods that went out): its part of the
-- pieces sold last before. All departments together bear all of it. What nobody has sold stays with no department.
create or replace function corrected_by(correction splsk, bm text) returns numeric
language plpgsql stable as $$
begin
    return (select round(correction.chkje * d.upto / d.whole, 2) - round(correction.chkje * (d.upto - d.shl) / d.whole, 2)
            from (select s.bm, sum(s.shl) as shl, sum(sum(s.shl)) over (order by s.bm collate "C") as upto,
                         sum(sum(s.shl)) over () as whole
                  from (select coalesce(nullif(k.bm, ''), m.bm, '') as bm, k.chkshl as shl
                        from splsk k left join retmast m on k.bm = '' and m.djbh = k.djbh -- older ones
                        where k.spid = correction.spid and k.plh < correction.plh and k.chkshl > 0
                          and left(k.djbh, 3) in (select t.djbs from trades t where t.side = 'yshye')
                        order by k.plh desc limit 100) s
                  group by s.bm) d
            where d.bm = corrected_by.bm);
end $$;
