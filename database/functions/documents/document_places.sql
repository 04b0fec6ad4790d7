-- The locations that the head of an open document names, by the fields that keep their ids.
create or replace function document_places(gzid text) returns jsonb
language sql stable as $$
    select coalesce(jsonb_object_agg(p.field, coalesce((select h.hw from huoweizl h where h.huowname = trim(m.fieldvalue) limit 1), '')), '{}')
    from (values ('huowname', 'hw'), ('dchwname', 'dchw'), ('drhwname', 'drhw')) p(box, field)
    join tmp_dj_mast m on m.gzid = document_places.gzid and lower(trim(m.fieldname)) = p.box;
$$;
