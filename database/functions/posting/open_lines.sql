-- What later documents can still take from the lines of a stored one.
create or replace function open_lines(djbh text) returns table (line integer, quantity numeric)
language plpgsql stable as $$
declare
    stored text;
begin
    select lower(b.linetb) into stored from S_BillPosting b where b.djbs = left(open_lines.djbh, 3) and b.linetb <> '' order by b.djlx limit 1;
    if found then
        return query execute format(
            'select s.dj_sn, abs(line_quantity(to_jsonb(s))) - coalesce(t.quantity, 0)
             from %I s left join taken_from($1) t on t.line = s.dj_sn where s.djbh = $1', stored) using open_lines.djbh;
    end if;
end $$;
