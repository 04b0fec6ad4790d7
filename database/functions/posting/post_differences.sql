-- Books the differences of a count sheet; lines that stand in the ledger are through. Of a sheet with more than `most` of them
-- it books so many and answers how many wait, else it leaves them: 0. In such portions, each a transaction of its own, a
-- long sheet keeps no till waiting.
create or replace function post_differences(djbh text, most integer default null, username text default '', bm text default '', ywy text default '')
returns integer
language plpgsql as $$
declare
    waiting constant integer[] := array(
        select c.dj_sn from counted_lines(djbh) c
        where c.psshl <> 0 and not exists (select from splsk s where (s.djbh, s.dj_sn) = (post_differences.djbh, c.dj_sn)) order by c.dj_sn);
    portion constant integer[] := case when cardinality(waiting) <= most then '{}' else waiting[:coalesce(most, cardinality(waiting))] end;
    goods constant text[] := array(select c.spid from counted_lines(djbh) c where c.dj_sn = any (portion));
    line record;
    lot record;
    open numeric;
    amount numeric;
    part numeric;
begin
    perform lock_for_posting(djbh, spids => goods);
    perform follow_books(djbh, goods); -- they can have moved until now
    for line in select * from counted_lines(djbh) c where c.dj_sn = any (portion) and c.psshl <> 0 loop
        open := line.psshl;
        amount := line.psje;
        for lot in select * from pick_batches('count', line.spid, line.hw, line.psshl, '', line.pihao) loop
            part := case when lot.quantity = open then amount else round(line.psje * lot.quantity / line.psshl, 2) end;
            perform move_stock(
                djbh, line.dj_sn, line.spid, line.hw, chkshl => lot.quantity, chkje => part, GuidPiCi => lot.batch,
                about => jsonb_build_object('pihao', line.pihao, 'sxrq', line.sxrq, 'baozhiqi', line.baozhiqi, 'bm', bm, 'ywy', ywy,
                                            'username', username, 'zhy', '盘点记账'));
            open := open - lot.quantity;
            amount := amount - part;
        end loop;
    end loop;
    return greatest(cardinality(waiting) - most, 0);
end $$;
