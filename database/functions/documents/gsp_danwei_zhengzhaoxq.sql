-- The same for the simplified and the GSP form.
create or replace function GSP_danwei_ZhengZhaoxq(djlxbs text, gzid text, fieldname text, dwbh text)
returns table (holdup integer, caption text, PromptMessage text)
language sql stable as $$
    select * from SPBill_Verify_GSP_DanWei(djlxbs, gzid, fieldname, dwbh);
$$;
