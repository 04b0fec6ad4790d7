-- Writes a priced slip: where the cashier finds it, for the reprint, and in the journal.
create or replace function keep_slip(lshh text, xiaoph text) returns void
language plpgsql as $$
declare
    number constant jsonb := jsonb_build_object('xiaoph', xiaoph);
    today constant jsonb := jsonb_build_object('rq', day_in(0));
begin
    -- Only today's slips are printed again.
    with old as (delete from Retail_Mast_huajia m where m.rq < today ->> 'rq' returning m.lshh)
    delete from Retail_mxls_huajia l using old where l.lshh = old.lshh;
    -- it waits for a day
    perform copy_rows('tmp_pos_mast', 'tmp_pos_mast_hj', 'lshh', lshh, today || '{"is_zx": "否"}');
    perform copy_rows('tmp_pos_mxls', 'tmp_pos_mxls_hj', 'lshh', lshh, number);
    perform copy_rows('tmp_pos_mast', 'Retail_Mast_huajia', 'lshh', lshh);
    perform copy_rows('tmp_pos_mxls', 'Retail_mxls_huajia', 'lshh', lshh);
    perform copy_rows('tmp_pos_mast', 'pos_mast_hj', 'lshh', lshh, today);
    perform copy_rows('tmp_pos_mxls', 'pos_mxls_hj', 'lshh', lshh, number);
    perform copy_rows('tmp_pos_jels', 'pos_jels_hj', 'lshh', lshh);
end $$;
