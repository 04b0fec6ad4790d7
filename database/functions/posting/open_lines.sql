-- What later documents can still take from the lines of a stored one, by RowGuid, of which goods, and whose it is;
-- nothing once it is withdrawn or reversed, nor of what failed its inspection. Less than nothing when they have taken too
-- much. except_by names a saved document that is being changed: what it took itself doesn't count.
create or replace function open_lines(djbh text, except_by text default '') returns table (line text, quantity numeric,
        spid text, dwbh text)
language plpgsql stable as $$
declare
    stored constant S_BillPosting := rule_of(djbh);
begin
    if coalesce(stored.linetb, '') = '' then
        -- one line, the approval itself
        return query select a.djbh, left_to_approve(a.djbh, except_by), a.spid, '' from GSP_bhgyp_shenpi a
                     where a.djbh = open_lines.djbh and a.is_zx = '否';
        return;
    end if;
    for line, quantity, spid, dwbh in execute format(
        $f$
        select s.RowGuid, case when h.is_zx = '作废' or to_jsonb(s) ->> 'is_chonghong' = '是'
                                 or $3 and to_jsonb(s) ->> 'gsp_check' = '不合格' then 0
                               else wanted_quantity(to_jsonb(s)) end - coalesce(t.quantity, 0),
               s.spid, coalesce(to_jsonb(h) ->> 'dwbh', '')
        from %I s join %I h using (djbh) left join taken_from($1, $2) t on t.line = s.RowGuid
        where s.djbh = $1 order by s.dj_sn
        $f$, lower(stored.linetb), lower(stored.headtb)) using open_lines.djbh, coalesce(except_by, ''),
        stored.failed = 'rejected' loop
        return next;
    end loop;
end $$;
