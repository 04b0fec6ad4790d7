-- Sets anew what later documents have taken from a source, by line, and whether anything of it is open. taken holds the
-- lines of a document that is being posted and not stored yet: the RowGuid of the line that each takes from, and shl,
-- negative when they give back. Refuses an approval that somebody else has taken.
create or replace function mark_source(xgdjbh text, taken jsonb default '[]') returns void
language plpgsql as $$
declare
    source constant S_BillPosting := rule_of(xgdjbh);
    pieces constant numeric := coalesce((select sum(t.shl) from jsonb_to_recordset(taken) t(shl numeric)), 0);
    rest numeric;
    finished boolean;
    marked integer;
begin
    if source.djlx is null then
        return;
    end if;
    rest := case when source.linetb = '' then left_to_approve(xgdjbh) - pieces end;
    finished := coalesce(rest <= 0, pieces >= 0);
    if source.linetb <> '' then
        execute format($sql$
            update %I l set yiwchsl = n.taken, is_zx = case when n.taken >= n.wanted then '是' else '否' end
            from (select s.RowGuid, wanted_quantity(to_jsonb(s)) as wanted, coalesce(sum(t.quantity), 0) as taken
                  from %1$I s
                  left join (select line, quantity from taken_from($1)
                             union all
                             select o.line, o.shl from jsonb_to_recordset($2) o(line text, shl numeric)) t
                      on t.line = s.RowGuid
                  where s.djbh = $1 group by s.djbh, s.dj_sn) n
            where l.djbh = $1 and l.RowGuid = n.RowGuid and l.yiwchsl is distinct from n.taken$sql$,
                lower(source.linetb))
        using mark_source.xgdjbh, taken;
        execute format('select not exists (select from %I where djbh = $1 and coalesce(is_zx, ''否'') <> ''是'')',
                       lower(source.linetb))
        into finished using mark_source.xgdjbh;
    end if;
    execute format('update %I set is_zx = $2
                    where djbh = $1 and coalesce(is_zx, '''') in (''是'', ''否'', '''') and is_zx is distinct from $2',
                   lower(source.headtb))
    using mark_source.xgdjbh, case when finished then '是' else '否' end;
    get diagnostics marked = row_count;
    if rest < 0 or source.linetb = '' and rest is null and marked = 0 then       -- no piece is approved twice
        perform refuse(3, format('单据 %s 已被别人提取或作废，请重新选择', mark_source.xgdjbh));
    end if;
end $$;
