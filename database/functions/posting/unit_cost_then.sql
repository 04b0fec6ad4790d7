-- What a piece cost when the goods of this line were sold or sent; null when nobody knows.
create or replace function unit_cost_then(line tmp_dj_line) returns numeric
language sql stable as $$
    select coalesce(sum(k.chkje) / nullif(sum(k.chkshl), 0), sum(k.rkje) / nullif(sum(k.rkshl), 0))
    from origin_line(line.xgRowGuid) o
    join splsk k on (k.djbh, k.dj_sn, k.spid) = (o.djbh, o.dj_sn, line.spid);
$$;
