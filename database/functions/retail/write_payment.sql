-- How an open bill is to be paid: sums for its head, and the ways to pay by their numbers. What isn't said stays. The
-- day is that of the money, as the account books have it: the checkout may have been open over midnight.
create or replace function write_payment(lshh text, head jsonb, tenders jsonb) returns void
language plpgsql as $$
begin
    update tmp_pos_mast m
    set (ysje, sshje, shkje, zhaol, moling, yhje, zhkje, jels_count, rq, ontime, onhour) = (
        select p.ysje, p.sshje, p.shkje, p.zhaol, p.moling, p.yhje, p.zhkje, p.jels_count, day_in(0),
               to_char(now.time, 'hh24:mi:ss'), to_char(now.time, 'hh24')
        from jsonb_populate_record(m, write_payment.head) p, localtimestamp now(time))
    where m.lshh = write_payment.lshh;

    update tmp_pos_jels j
    set (shkje, sshje, zhaol, moling, cardid, jifen, qianzhrxm) = (
        select p.shkje, p.sshje, p.zhaol, p.moling, p.cardid, p.jifen, p.qianzhrxm
        from jsonb_populate_record(j, said) p)
    from jsonb_array_elements(tenders) said where j.lshh = write_payment.lshh
      and j.RowID = cast(said ->> 'rowid' as integer);
end $$;
