-- Brings the counted lines of a sheet in line with what was booked since: what another sheet has found missing isn't missing once
-- more, and a batch may have got its right number. Where another sheet has looked again, this one has nothing to say. Lines that
-- are booked stay as they are.
create or replace function follow_books(djbh text, spids text[] default null) returns void
language plpgsql set enable_nestloop = off as $$        -- of a new sheet the planner doesn't know yet how long it is
declare
    lines text;
    counted text;
begin
    for lines, counted in values ('base_pandian_new_mx', 'isno_pandian'), ('pdmx', 'pdbz') loop
        execute format($q$
            with b as materialized ( -- once, not for every line
                    select * from book_of_lines($1, $2) w where w.dj_sn not in (select s.dj_sn from splsk s where s.djbh = $1)),
                 later as materialized (select * from counted_later($1, $2) n(dj_sn))
            update %1$I m set (pihao, plh, zhmshl, psshl, zhmje, psje) = (
                select b.pihao, b.plh, m.zhmshl - g.shl, m.psshl - g.shl, m.zhmje - g.je, m.psje - g.je
                from (select m.psshl as shl, m.psje as je where l.dj_sn is not null
                      union all
                      select s.shl, round(s.shl * m.chbdj, 2)
                      from (select coalesce(sum(k.chkshl), 0) as shl from splsk k
                            where k.spid = m.spid and k.plh > m.plh and m.plh <> '' and k.djbs = 'CPD' and k.djbh <> $1 and k.hw = m.hw
                              and (k.GuidPiCi = m.GuidPiCi
                                   or k.pihao in (m.pihao, b.pihao) and not exists (select from %1$I o where o.djbh = m.djbh and o.GuidPiCi = k.GuidPiCi))) s
                      where l.dj_sn is null) g)
            from b left join later l using (dj_sn)
            where (m.djbh, m.dj_sn) = ($1, b.dj_sn) and m.%2$I = '是'
              and (m.pihao <> b.pihao or m.plh not in ('', b.plh) or l.dj_sn is not null)$q$,
            lines, counted) using djbh, spids;
    end loop;
end $$;
