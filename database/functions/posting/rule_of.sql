-- What the type of a stored document books, by its number. Types that share a prefix are stored alike. All null without
-- any.
create or replace function rule_of(djbh text) returns S_BillPosting
language plpgsql stable as $$
declare
    rule S_BillPosting;
begin
    select * into rule from S_BillPosting b where b.djbs = left(rule_of.djbh, 3) order by b.djlx limit 1;
    return rule;
end $$;
