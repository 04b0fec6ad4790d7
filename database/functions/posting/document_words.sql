-- Head values that two kinds of document need besides: an approval says which kind of firm it is about.
create or replace function document_words(rule S_BillPosting, head jsonb) returns jsonb
language sql immutable as $$
    select case when rule.headtb like 'GSP_ShouYingQiYe%' then jsonb_build_object('enterprisetype',
                    case when head ->> 'enterprisetype' in ('是', '生产企业') then '生产企业' else '经营企业' end)
                else '{}' end;
$$;
