-- What somebody has typed beside the lines of another document, for goods that it still has open, belongs to it, too:
-- another batch of them, say. Pieces beyond that become a line of their own, and a present comes on top.
create or replace function join_sources(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns tmp_dj_line[]
language plpgsql stable as $$
declare
    typed constant text[] := array(select l.spid from unnest(lines) l where coalesce(l.xgdjbh, '') = '');
    given constant integer := cardinality(lines);
    open record;
    quantity numeric;
    shared tmp_dj_line[];
begin
    if rule.isreturn or rule.movement = 'price' or head ->> 'dj_chonghong' = '是' or typed = '{}' then
        return lines;       -- a return names its purchase or sale itself
    end if;
    for open in
        select s.source, o.line, o.spid, o.quantity - coalesce(t.quantity, 0) as rest, coalesce(t.number, 0) as number
        from (select distinct l.xgdjbh as source from unnest(lines) l where l.xgdjbh <> '') s
        cross join open_lines(s.source, head ->> 'djbh') o
        left join (select l.xgRowGuid as line, sum(taken_by(rule, l)) as quantity, max(l.recnum) as number
                   from unnest(lines) l group by 1) t on t.line = o.line
        where o.spid = any (typed) order by s.source loop
        for i in 1 .. cardinality(lines) loop
            quantity := taken_by(rule, lines[i]);
            continue when open.rest <= 0 or lines[i].spid <> open.spid or lines[i].xgdjbh <> ''
                or rule.partner <> 'store' and lines[i].hshj = 0;
            if quantity > open.rest then
                -- nobody has said which piece is in which
                continue when lines[i].jshshl > 0 or lines[i].msfx_TraceCode <> '' or lines[i].spbsm <> '';
                shared := share_line(lines[i], open.rest / quantity);
                lines[i] := shared[1];
                lines := lines || shared[2];
            end if;
            lines[i].xgdjbh := open.source;
            lines[i].xgRowGuid := open.line;
            lines[i].recnum := open.number;
            open.rest := open.rest - quantity;
        end loop;
    end loop;
    if cardinality(lines) > given then
        lines := renumbered(lines);
    end if;
    return lines;
end $$;
