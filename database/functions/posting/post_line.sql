-- Books one line of a document in the goods ledger, as the rule of its type says, and answers the line with its batch,
-- cost and margin. A reversal takes back exactly what its line booked.
create or replace function post_line(rule S_BillPosting, head jsonb, line tmp_dj_line) returns tmp_dj_line
language plpgsql as $$
declare
    number constant text := head ->> 'djbh';
    place constant text := coalesce(nullif(line.hw, ''), nullif(line.dchw, ''), head ->> 'hw');
    batch constant text := coalesce(line.GuidPiCi, '');
    reversal constant boolean := head ->> 'dj_chonghong' = '是';
    quantity constant numeric := line_value(line, rule.shlfld) * case when rule.shlfld = 'shl' then 1
                                                                      else rule.sign end;
    amount constant numeric := round(line_value(line, rule.jefld), 2);
    about constant jsonb := to_jsonb(line) || jsonb_build_object(
        'dwbh', head ->> 'dwbh', 'bm', head ->> 'bm', 'ywy', head ->> 'ywy', 'ywyid', head ->> 'ywyid',
        'username', head ->> 'username', 'zhy', head ->> 'zhy',
        'supplier', case when rule.partner <> 'customer' then head ->> 'dwbh' end);
    entry record;
    cost numeric;
    margin numeric := 0;
begin
    perform set_config('shop.line', line.RowGuid, true);
    if leaving(rule, line) > 0 and (reversal or rule.movement = 'receipt') then
        perform leave_average(line.spid, place, leaving(rule, line),
                              case when reversal then abs(amount - line.ml)
                                   else leaving(rule, line) * own_cost(line.spid, place, batch) end);
    end if;
    case rule.movement
    when 'receipt' then
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, rkshl => quantity, rkje => amount,
                                            chkje => -cost_booked(line.chonghRowGuid), about => about,
                                            GuidPiCi => case when quantity > 0 and not reversal then '' else batch end);
        cost := entry.received;
        if rule.isreturn then
            perform leave_own_cost(line, quantity, amount, reversal);
        end if;
    when 'issue' then
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, chkshl => quantity, xshe => amount,
                                            GuidPiCi => batch, about => about,
                                            chkje => case when reversal then amount - line.ml
                                                          when quantity < 0 then quantity * unit_cost_then(line) end);
        cost := entry.cost;
        margin := amount - cost;
    when 'loss' then
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, chkshl => quantity,
                                            chkje => nullif(amount, 0), GuidPiCi => batch, about => about);
        cost := entry.cost;
        margin := -cost;
    when 'send' then
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, rkshl => -quantity,
                                            rkje => case when reversal then line.ml - amount end, GuidPiCi => batch,
                                            about => about);
        cost := -entry.received;
        if not reversal then
            line.je := cost;
            line.dj := round(cost / quantity, 5);
        end if;
    when 'arrive' then
        cost := case when reversal then amount else coalesce(round(quantity * unit_cost_then(line), 2), amount) end;
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, rkshl => quantity, rkje => cost,
                                            chkje => -cost_booked(line.chonghRowGuid), GuidPiCi => batch,
                                            about => about);
    when 'move' then
        select * into entry from move_stock(number, line.dj_sn, line.spid, head ->> 'dchw', rkshl => -quantity,
                                            GuidPiCi => batch, about => about);
        cost := -entry.received;
        perform move_stock(number, line.dj_sn, line.spid, head ->> 'drhw', rkshl => quantity, rkje => cost,
                           GuidPiCi => entry.batch, about => about);
        margin := amount - cost;
        line.dbje := amount;
    when 'cost' then
        if not reversal and line.nchbdj <> line.ychbdj then      -- all that is there is worth the new price
            line.je := (select p.hwje from hwsp p where p.hw = place and p.spid = line.spid)
                - round(line.shl * line.nchbdj, 2);
        end if;
        select * into entry from move_stock(number, line.dj_sn, line.spid, place, chkje => line.je, GuidPiCi => batch,
                                            about => about);
        update Store_pihao_pici b set gebjj = greatest(b.gebjj - round(line.je / nullif(line.shl, 0), 5), 0)
        where b.hw = place and b.spid = line.spid and b.shl > 0;
        margin := -entry.cost;
    when 'price' then
        return post_price_line(rule, head, line, about);
    end case;
    line.GuidPiCi := coalesce(entry.batch, '');
    line.chbje := cost;
    line.ml := margin;
    line.chbdj := coalesce(round(abs(cost / nullif(quantity, 0)), 5), line.chbdj);
    return line;
end $$;
