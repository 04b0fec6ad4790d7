-- Whether a document begins something with a partner. Returns, corrected prices and reversals only end what there was:
-- they go on when papers have expired or a scope has changed.
create or replace function begins_business(rule S_BillPosting, head jsonb) returns boolean
language sql immutable as $$
    select rule.partner <> '' and not (rule.isreturn or rule.expiredtoo) and rule.movement not in ('price', 'settle')
           and head ->> 'dj_chonghong' <> '是';
$$;
