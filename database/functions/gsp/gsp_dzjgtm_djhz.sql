-- The head of the document that supervision codes belong to: a row of their window.
create type gsp_dzjgtm_djhz_row as (rq text, username text, djbh text, dwbh text);

create or replace function gsp_dzjgtm_djhz(djbh text) returns setof gsp_dzjgtm_djhz_row
language sql stable as $$
    select h.rq, h.username, h.djbh, h.dwbh from cwk h where h.djbh = upper(trim(gsp_dzjgtm_djhz.djbh))
    union all
    select h.rq, h.shky, h.djbh, '' from retmast h where h.djbh = upper(trim(gsp_dzjgtm_djhz.djbh)) limit 1;
$$;
