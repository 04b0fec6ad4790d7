-- What a purchase or sale leaves behind for the next one: last prices, and the place on the shelf.
create or replace function keep_prices(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql as $$
begin
    if rule.movement = 'price' then
        perform correct_prices(rule, head, lines);
    end if;
    if rule.isreturn or rule.movement not in ('receipt', 'issue') or rule.partner not in ('supplier', 'customer') then
        return;
    end if;
    if head ->> 'dj_chonghong' = '是' then
        perform forget_prices(rule, head, lines);
    elsif rule.partner = 'supplier' then
        update spkfjc f set zhjj = l.hshj
        from (select distinct on (l.spid) l.spid, l.hshj
              from unnest(lines) l where l.hshj > 0 and l.shl > 0
              order by l.spid, l.dj_sn desc) l
        where f.spid = l.spid;
        insert into hwjwsp (hw, jwh, xlh)
        select l.hw, l.jwh, l.xlh from unnest(lines) l where l.jwh <> '' and l.xlh > 0
        on conflict do nothing;
        update hwsp p set jwh = l.jwh, xlh = coalesce(l.xlh, 0)
        from unnest(lines) l where l.jwh <> '' and (p.hw, p.spid) = (l.hw, l.spid);
    elsif rule.promotes then
        insert into tejia_cx (dwbh, spid, zydengji, lasthshsj, lastshj)
        select distinct on (l.spid) head ->> 'dwbh', l.spid, coalesce(head ->> 'zydengji', ''), l.hshj, l.dj
        from unnest(lines) l where l.hshj > 0 order by l.spid, l.dj_sn desc
        on conflict on constraint tejia_cx_pkey do update set (lasthshsj, lastshj) = (excluded.lasthshsj,
                excluded.lastshj);
    else
        insert into tejia (dwbh, spid, lasthshsj, lastshj)
        select distinct on (l.spid) head ->> 'dwbh', l.spid, l.hshj, l.dj
        from unnest(lines) l where l.hshj > 0 order by l.spid, l.dj_sn desc
        on conflict on constraint tejia_pkey do update set (lasthshsj, lastshj) = (excluded.lasthshsj,
                excluded.lastshj);
    end if;
end $$;
