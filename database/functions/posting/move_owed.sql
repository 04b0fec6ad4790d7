-- Adds the lines of a posted document to what the partner owes or is owed.
-- lines: dj_sn, dj_sort, spid, shl, hshj, hsje of each.
create or replace function move_owed(djbh text, dwbh text, lines jsonb, ywy text default '', bm text default '',
                                     ywyid text default '') returns void
language plpgsql as $$
declare
    total numeric;
begin
    insert into mxysyf (djbh, dj_sn, dj_sort, rq, dwbh, ywy, ywyid, bm, spid, shl, hshj, hsje, yisfje, jieqing)
    select move_owed.djbh, l.dj_sn, l.dj_sort, booking_day(), move_owed.dwbh, move_owed.ywy,
           who_is(move_owed.ywy, move_owed.ywyid), move_owed.bm,
           l.spid, l.shl, l.hshj, coalesce(l.hsje, 0), 0, case when coalesce(l.hsje, 0) = 0 then '是' else '否' end
    from jsonb_to_recordset(lines) l(dj_sn integer, dj_sort integer, spid text, shl numeric, hshj numeric,
                                     hsje numeric);
    select sum(coalesce(l.hsje, 0)) into total from jsonb_to_recordset(lines) l(hsje numeric);
    perform change_balance((rule_of(djbh)).owed, djbh, dwbh, total);
end $$;
