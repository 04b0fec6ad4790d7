-- What speaks against a partner as soon as it is picked: holdup 1 refuses it, 0 only tells. No row = nothing.
create or replace function SPBill_Verify_GSP_DanWei(djlxbs text, gzid text, fieldname text, dwbh text)
returns table (holdup integer, caption text, PromptMessage text)
language sql stable as $$
    select v.code, case v.code when 1 then '证照过期：' else '证照提示：' end, v.message from partner_verdict(dwbh) v;
$$;
