-- What a piece of the goods of this line cost when they were sold or sent, at the prices agreed since; null when
-- nobody knows.
create or replace function unit_cost_then(line tmp_dj_line) returns numeric
language sql stable as $$
    select coalesce(sum(k.chkje + later_cost(k.plh)) / nullif(sum(k.chkshl), 0),
                    sum(k.rkje - later_cost(k.plh)) / nullif(sum(k.rkshl), 0))
    from origin_line(line.xgRowGuid) o
    join splsk k on (k.djbh, k.dj_sn, k.spid) = (o.djbh, o.dj_sn, line.spid);
$$;
