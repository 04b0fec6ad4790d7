-- What a document type books.
create or replace function posting_rule(djlx text) returns S_BillPosting
language plpgsql stable as $$
declare
    rule S_BillPosting;
begin
    select * into rule from S_BillPosting b where b.djlx = posting_rule.djlx;
    if not found then
        perform refuse(2, format('单据类型 %s 没有记账规则，不能保存', posting_rule.djlx));
    end if;
    return rule;
end $$;
