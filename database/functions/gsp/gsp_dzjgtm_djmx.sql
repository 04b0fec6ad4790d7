-- Its lines.
create type gsp_dzjgtm_djmx_row as (
    djbh text, dj_sn integer, spid text, spbh text, spmch text, shpgg text, dw text, shpchd text, pihao text, sxrq text,
    shl numeric);

create or replace function gsp_dzjgtm_djmx(djbh text) returns setof gsp_dzjgtm_djmx_row
language sql stable as $$
    select l.djbh, l.line, l.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, l.pihao, l.sxrq, l.shl
    from (select m.djbh, m.dj_sn as line, m.spid, m.pihao, m.sxrq, m.shl from ywmxk m
          union all
          select r.djbh, r.plh, r.spid, r.pihao, r.sxrq, r.shl from retmxls r) l
    join spkfk g on g.spid = l.spid
    where l.djbh = upper(trim(gsp_dzjgtm_djmx.djbh)) order by l.line;
$$;
