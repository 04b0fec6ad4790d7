-- So many pieces of a goods go from one state to another on the list of what has to be ordered, with the order or request
-- that they stand for: paper. Its own rows go first, then those that somebody has marked by hand; without from_paper any
-- of them. Answers how many didn't stand there.
create or replace function shift_quoted(spid text, quantity numeric, from_state text, to_state text,
                                        from_paper text default null, paper text default '') returns numeric
language plpgsql as $$
declare
    line SmartQuoteGoodsSumList;
    part numeric;
    missing numeric := quantity;
begin
    if quantity <= 0 or not exists (select from SmartQuoteGoodsSumList q where q.spid = shift_quoted.spid) then
        return quantity;
    end if;
    perform pg_advisory_xact_lock(hashtext('quote list'));
    for line in select * from SmartQuoteGoodsSumList q
    where (q.spid, q.OrderGoodsState) = (shift_quoted.spid, from_state) and (from_paper is null or q.djbh in (from_paper, ''))
    order by q.djbh = '', q.RowID loop
        exit when missing <= 0;
        part := least(line.bhshl, missing);
        missing := missing - part;
        if to_state = '1未订货' then
            delete from SmartQuoteGoodsSumList q where q.RowID = line.RowID;
            perform quote_goods(new_guid(), spid, part, line.beizhu, line.dwmch collate "default", line.zhjhdanwbh);
        else
            update SmartQuoteGoodsSumList q set (OrderGoodsState, bhshl, djbh) = (to_state, part, paper)
            where q.RowID = line.RowID;
        end if;
        if line.bhshl > part then
            perform insert_row('SmartQuoteGoodsSumList', to_jsonb(line) - 'rowid' || jsonb_build_object('bhshl', line.bhshl - part));
        end if;
    end loop;
    return missing;
end $$;
