-- What is withdrawn, restored or deleted is a stored document that only prepares others: locks it, and answers what its
-- type says. Refuses one that is in the books.
create or replace function lock_unposted(djbh text, act text) returns S_BillPosting
language plpgsql as $$
declare
    rule constant S_BillPosting := rule_of(djbh);
begin
    if rule.movement is distinct from 'none' then
        perform refuse(6, format('单据 %s 已记账，不能%s', djbh, act));
    end if;
    perform lock_document(djbh);
    perform refuse_open(djbh);
    return rule;
end $$;
