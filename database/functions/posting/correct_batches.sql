-- What a correction window changes in sphwph reaches the batches behind a row: a quantity the newest of them, a number or
-- a date all of them. A number that isn't there yet makes a batch. The stock of the location stays as it is.
create or replace function correct_batches() returns trigger
language plpgsql as $$
declare
    batch text;
begin
    perform from spkfjc f where f.spid = coalesce(old.spid, new.spid) for update;
    if tg_op = 'DELETE' then
        delete from Store_pihao_pici p where (p.hw, p.spid, p.pihao) = (old.hw, old.spid, old.pihao);
        return old;
    end if;
    if tg_op = 'UPDATE' then
        update Store_pihao_pici p set pihao = coalesce(new.pihao, '')
        where (p.hw, p.spid, p.pihao) = (old.hw, old.spid, old.pihao);
    end if;
    select p.GuidPiCi into batch from Store_pihao_pici p
    where (p.hw, p.spid, p.pihao) = (new.hw, new.spid, coalesce(new.pihao, '')) order by p.rq desc, p.GuidPiCi desc limit 1;
    if batch is null then
        batch := new_batch('', new.spid, new.hw, coalesce(new.gebjj, (
            select s.chbdj from hwsp s where (s.hw, s.spid) = (new.hw, new.spid)), 0), jsonb_build_object('pihao', new.pihao));
    end if;
    update Store_pihao_pici p
    set shl = p.shl + case p.GuidPiCi when batch then coalesce(new.shl, 0) - coalesce(old.shl, 0) else 0 end,
        sxrq = coalesce(new.sxrq, ''), baozhiqi = coalesce(new.baozhiqi, ''), dangqzht = coalesce(nullif(new.dangqzht, ''), '合格')
    where (p.hw, p.spid, p.pihao) = (new.hw, new.spid, coalesce(new.pihao, ''));
    return new;
end $$;

create or replace trigger correct_batches instead of insert or update or delete on sphwph
for each row execute function correct_batches();
