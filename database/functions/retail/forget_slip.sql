-- Takes a slip that is written anew out of the reprints and the journal.
create or replace function forget_slip(lshh text) returns void
language sql as $$
    delete from Retail_mxls_huajia l where l.lshh = forget_slip.lshh;
    delete from Retail_Mast_huajia m where m.lshh = forget_slip.lshh;
    delete from pos_mxls_hj l where l.lshh = forget_slip.lshh;
    delete from pos_jels_hj j where j.lshh = forget_slip.lshh;
    delete from pos_mast_hj m where m.lshh = forget_slip.lshh;
$$;
