create or replace function remove_slip(xiaoph text) returns void
language sql as $$
    delete from tmp_pos_mxls_hj l where l.xiaoph = remove_slip.xiaoph;
    delete from tmp_pos_mast_hj m where m.xiaoph = remove_slip.xiaoph;
$$;
