-- Lines of an open bill whose batch holds too little take another one that holds enough, or else several, and become as
-- many lines: what stands on the shelf and expires first before the others, and what no batch holds falls on the last
-- one. Packs whose trace code is known stay in their batch as far as it goes, and so does a line whose batch the
-- cashier has chosen. What has expired or was held since it was scanned isn't exchanged but refused at the checkout:
-- that box is in the customer's hand. Answers which batches now give the goods; nothing when all is as it was.
create or replace function spread_till_lines(lshh text, spid text default null) returns text
language plpgsql as $$
declare
    short bigint[]; -- lines
    line tmp_pos_mxls;
    part tmp_pos_mxls;
    lot record;
    spread text[] := array[]::text[];
begin
    short := array(select t.RowID
                   from (select l.*, sum(l.shl) over (partition by l.GuidPiCi) as taken from tmp_pos_mxls l
                         where l.lshh = spread_till_lines.lshh and l.spid = coalesce(spread_till_lines.spid, l.spid)) t
                   left join lateral (select u.GuidPiCi, u.shl, u.state from batches_left u
                                      where (u.spid, u.GuidPiCi) = (t.spid, t.GuidPiCi) limit 1) b on true
                   where t.shl > 0 and t.taken > coalesce(b.shl, 0)
                     and (b.GuidPiCi is null or b.state = '合格' and t.is_xuanpihao <> '是'));
    if short = '{}' then
        return null;
    end if;
    for line in select l.* from tmp_pos_mxls l where l.RowID = any (short) order by l.plh desc loop
        for lot in
            with free as ( -- two halves make no box
                select b.*, case when line.shl = trunc(line.shl) then trunc(b.shl - o.shl)
                                 else b.shl - o.shl end as rest
                from usable_batches('till', line.spid) b
                cross join lateral (select coalesce(sum(t.shl), 0) as shl from tmp_pos_mxls t
                                    where (t.lshh, t.GuidPiCi) = (line.lshh, b.GuidPiCi) and t.RowID <> line.RowID) o),
            turns as (
                select f.*, row_number() over turn as place, count(*) over () as places,
                       sum(f.rest) over turn - f.rest as before
                from free f where f.rest > 0
                window turn as (order by line.msfx_TraceCode <> '' and f.GuidPiCi = line.GuidPiCi desc,
                                         not f.displays, f.rest < line.shl,
                                         f.GuidPiCi <> line.GuidPiCi, nullif(expiry_day(f.sxrq), ''),
                                         f.rq, f.hw <> line.hw, f.GuidPiCi))
            select t.*, case when t.place = t.places then line.shl else least(t.before + t.rest, line.shl) end as until
            from turns t where t.before < line.shl order by t.place loop
            if lot.place = 1 then
                exit when lot.until = line.shl and lot.GuidPiCi = line.GuidPiCi;
                delete from tmp_pos_mxls l where l.RowID = line.RowID;
                spread := spread || line.spid;
            end if;
            part := line;
            if lot.place > 1 then
                part.RowID := nextval(pg_get_serial_sequence('tmp_pos_mxls', 'rowid'));
                part.plh := (select max(l.plh) + 1 from tmp_pos_mxls l where l.lshh = line.lshh);
            end if;
            part.GuidPiCi := lot.GuidPiCi;
            part.hw := lot.hw;
            part.pihao := lot.pihao;
            part.sxrq := lot.sxrq;
            part.shl := trim_scale(lot.until - lot.before);
            part.xiangoushl := least(lot.until, line.xiangoushl) - least(lot.before, line.xiangoushl);
            part.msfx_TraceCode := substr(line.msfx_TraceCode, cast(21 * ceil(lot.before) as integer) + 1,
                                          cast(21 * (ceil(lot.until) - ceil(lot.before)) as integer));
            part.ysje := round(line.ysje * lot.until / line.shl, 2) - round(line.ysje * lot.before / line.shl, 2);
            part.sshje := round(line.sshje * lot.until / line.shl, 2) - round(line.sshje * lot.before / line.shl, 2);
            part.zhkje := part.ysje - part.sshje;
            part.je := net_of_tax(part.sshje, part.shlv);
            part.she := part.sshje - part.je;
            part.chbdj := unit_cost(part.spid, part.hw, part.GuidPiCi);
            part.chbje := round(part.chbdj * part.shl, 2);
            part.ml := part.je - part.chbje;
            insert into tmp_pos_mxls select part.*;
        end loop;
    end loop;
    return (select string_agg(s.text, '，' order by s.plh)
            from (select format('%s × %s', l.pihao, trim_scale(sum(l.shl))) as text, min(l.plh) as plh
                  from tmp_pos_mxls l where l.lshh = spread_till_lines.lshh and l.spid = any (spread)
                  group by l.spid, l.GuidPiCi, l.pihao) s);
end $$;
