-- Puts a document's amounts on the partner's account, settles a reversal against what it reverses, and books what was
-- paid at once, or gives it back. Answers that amount.
create or replace function owe_document(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns numeric
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    paid numeric := case when head ->> 'isjs' = '是' then line_number(head, 'sjsz') else 0 end;
    settled jsonb;
begin
    perform move_owed(number, head ->> 'dwbh', to_jsonb(lines), head ->> 'ywy', head ->> 'bm', head ->> 'ywyid');

    if head ->> 'dj_chonghong' = '是' then
        paid := pay_back(rule, head, lines);
    elsif paid <> 0 then
        perform pay_document(rule, head, paid);
    end if;

    select jsonb_agg(s) into settled
    from unnest(lines) l
    join ywmxk y on y.RowGuid = l.chonghRowGuid
    join mxysyf o on (o.djbh, o.dj_sn) = (number, y.dj_sn)
    cross join lateral (values (o.djbh, o.dj_sn, o.hsje - o.yisfje), (o.djbh, l.dj_sn, l.hsje)) s(djbh, dj_sn, jiesje)
    where o.hsje - o.yisfje = -l.hsje;
    if settled is not null then
        perform settle_owed(number, settled);
    end if;

    -- What is left of others may be what these lines give back: then nobody owes anything.
    select jsonb_agg(jsonb_build_object('djbh', o.djbh, 'dj_sn', o.dj_sn, 'jiesje', o.hsje - o.yisfje)) into settled
    from mxysyf o where o.djbh = number and o.jieqing = '否' having sum(o.hsje - o.yisfje) = 0;
    if settled is not null then
        perform settle_owed(number, settled);
    end if;
    return paid;
end $$;
