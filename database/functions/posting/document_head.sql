-- The head of an open document: its values by field name, in small letters.
create or replace function document_head(gzid text) returns jsonb
language sql stable as $$
    select '{"dj_chonghong": "否"}'
           || coalesce(jsonb_object_agg(lower(trim(m.fieldname)), trim(coalesce(m.fieldvalue, ''))), '{}')
    from tmp_dj_mast m where m.gzid = document_head.gzid;
$$;
