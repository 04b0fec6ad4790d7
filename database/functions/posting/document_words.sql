-- Head values that two kinds of document need besides: an approval says which kind of firm it is about, a transfer from
-- or to a counterpart of the house has that one where others have their partner.
create or replace function document_words(rule S_BillPosting, head jsonb) returns jsonb
language sql immutable as $$
    select case when rule.headtb like 'GSP_ShouYingQiYe%' then jsonb_build_object('enterprisetype',
                    case when head ->> 'enterprisetype' in ('是', '生产企业') then '生产企业' else '经营企业' end)
                when head ? 'duifbsh' then jsonb_build_object('dwbh', head ->> 'duifbsh')
                else '{}' end;
$$;
