-- Gives what lies at a place its own cost, as far as other places have what it lacks, or lack what it has too much.
create or replace function even_out(goods text, spid text, hw text) returns void
language plpgsql as $$
declare
    rest numeric := (select a.above from above_own(goods) a where (a.spid, a.hw) = (even_out.spid, even_out.hw));
    part numeric;
    other record;
begin
    for other in select a.* from above_own(goods) a
                 where a.above * rest < 0 and least(abs(a.above), abs(rest)) > 0.05       -- less comes from rounding
                 order by abs(a.above) desc, a.spid, a.hw loop
        part := sign(rest) * least(abs(rest), abs(other.above));
        rest := rest - part;
        perform pass_value(spid, hw, other.spid, other.hw, part);
    end loop;
end $$;
