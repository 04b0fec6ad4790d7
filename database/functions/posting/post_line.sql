-- Books one line of a document in the goods ledger, as the rule of its type says, and answers the line with its batch,
-- cost and margin. A line with reversed_sn takes back exactly what that line booked.
create or replace function post_line(rule S_BillPosting, head jsonb, line jsonb) returns jsonb
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    sn constant integer := line_number(line, 'dj_sn');
    goods constant text := line ->> 'spid';
    place constant text := coalesce(nullif(line ->> 'hw', ''), line ->> 'dchw', head ->> 'hw');
    batch constant text := coalesce(line ->> 'guidpici', '');
    reversal constant boolean := line ? 'reversed_sn';
    quantity constant numeric := line_number(line, rule.shlfld) * case when rule.shlfld = 'shl' then 1 else rule.sign end;
    amount constant numeric := round(line_number(line, rule.jefld), 2);
    about constant jsonb := line || jsonb_build_object('dwbh', head ->> 'dwbh', 'bm', head ->> 'bm', 'ywy', head ->> 'ywy', 'ywyid', head ->> 'ywyid',
                                                       'username', head ->> 'username', 'zhy', head ->> 'zhy',
                                                       'supplier', case when rule.partner <> 'customer' then head ->> 'dwbh' end);
    entry record;
    cost numeric;
    margin numeric := 0;
begin
    case rule.movement
    when 'receipt' then
        select * into entry from move_stock(number, sn, goods, place, rkshl => quantity, rkje => amount, about => about,
                                            GuidPiCi => case when quantity > 0 and not reversal then '' else batch end);
        cost := entry.received;
    when 'issue' then
        select * into entry from move_stock(number, sn, goods, place, chkshl => quantity, xshe => amount, GuidPiCi => batch, about => about,
                                            chkje => case when reversal then amount - line_number(line, 'ml')
                                                          when quantity < 0 then quantity * unit_cost_then(line) end);
        cost := entry.cost;
        margin := amount - cost;
    when 'loss' then
        select * into entry from move_stock(number, sn, goods, place, chkshl => quantity, chkje => nullif(amount, 0), GuidPiCi => batch, about => about);
        cost := entry.cost;
        margin := -cost;
    when 'send' then
        select * into entry from move_stock(number, sn, goods, place, rkshl => -quantity, rkje => case when reversal then -amount end,
                                            GuidPiCi => batch, about => about);
        cost := -entry.received;
        line := line || jsonb_build_object('je', cost, 'dj', round(cost / quantity, 5));
    when 'arrive' then
        cost := case when reversal then amount else coalesce(round(quantity * unit_cost_then(line), 2), amount) end;
        select * into entry from move_stock(number, sn, goods, place, rkshl => quantity, rkje => cost, GuidPiCi => batch, about => about);
    when 'move' then
        select * into entry from move_stock(number, sn, goods, head ->> 'dchw', rkshl => -quantity, GuidPiCi => batch, about => about);
        cost := -entry.received;
        perform move_stock(number, sn, goods, head ->> 'drhw', rkshl => quantity, rkje => cost, GuidPiCi => entry.batch, about => about);
        margin := amount - cost;
        line := line || jsonb_build_object('dbje', amount);
    when 'cost' then
        select * into entry from move_stock(number, sn, goods, place, chkje => amount, GuidPiCi => batch, about => about);
        update Store_pihao_pici b set gebjj = greatest(b.gebjj - round(amount / nullif(line_number(line, 'shl'), 0), 5), 0)
        where b.hw = place and b.spid = goods and b.shl > 0;
        margin := -entry.cost;
    when 'price' then
        return post_price_line(rule, head, line, about);
    end case;
    return line || jsonb_build_object('guidpici', coalesce(entry.batch, ''), 'chbje', cost, 'ml', margin,
                                      'chbdj', coalesce(round(abs(cost / nullif(quantity, 0)), 5), line_number(line, 'chbdj')));
end $$;
