-- Refuses to change a document that later ones have taken from, and names the last of them. What was taken back again
-- doesn't count.
create or replace function refuse_taken(djbh text) returns void
language plpgsql stable as $$
declare
    rule S_BillPosting;
    later text := prescription_at(djbh);
begin
    if later is not null then
        perform refuse(4, format('处方单 %s 正在%s上销售，请收款或取消后再修改', djbh, later));
    end if;
    if (rule_of(djbh)).linetb = '' then
        later := later_approval(djbh);
        if later is not null then
            perform refuse(3, format('单据 %s 已被后续单据 %s（%s）提取，不能修改，请先删除后续单据', djbh, later,
                                     (select d.lxsm from djlxfa d where d.djlx = (rule_of(later)).djlx)));
        end if;
    end if;
    if not exists (select from taken_from(refuse_taken.djbh) t where t.quantity <> 0) then
        return;
    end if;
    later := later_document(djbh);
    rule := rule_of(later);     -- some types can't be taken back
    perform refuse(3, format('单据 %s 已被后续单据 %s 提取，不能修改，%s', refuse_taken.djbh, later,
        case when rule.movement = 'none' or exists (select from menutab t
                                                    where t.djlx = rule.djlx and t.functionname = 'jxdjchongh')
             then '请先冲红或删除后续单据' else '需要更正时请另做一张相反的单据，如报损与报溢、调入与调出' end));
end $$;
