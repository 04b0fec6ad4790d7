-- What a correction window changes in sphwph reaches the batches behind a row, and nothing else of them does: a date
-- all, a quantity the newest first. A number that isn't there yet makes a batch; one that is there keeps its dates and
-- its state, also for boxes that get it now. The stock of the location stays as it is.
create or replace function correct_batches() returns trigger
language plpgsql as $$
declare
    known Store_pihao_pici;
begin
    perform lock_for_posting('', spids => array[coalesce(old.spid, new.spid)]);
    if tg_op = 'DELETE' then
        delete from Store_pihao_pici p where (p.hw, p.spid, p.pihao) = (old.hw, old.spid, old.pihao);
        return old;
    end if;
    new.pihao := coalesce(new.pihao, '');
    select * into known from Store_pihao_pici p
    where (p.hw, p.spid, p.pihao) = (new.hw, new.spid, new.pihao) order by p.rq desc, p.GuidPiCi desc limit 1;
    if new.pihao <> old.pihao then
        update Store_pihao_pici p set pihao = new.pihao, sxrq = coalesce(known.sxrq, p.sxrq),
            baozhiqi = coalesce(known.baozhiqi, p.baozhiqi)
        where (p.hw, p.spid, p.pihao) = (old.hw, old.spid, old.pihao);
    elsif known.GuidPiCi is null then
        perform new_batch('', new.spid, new.hw, coalesce(new.gebjj, (
            select s.chbdj from hwsp s where (s.hw, s.spid) = (new.hw, new.spid)), 0),
                   jsonb_build_object('pihao', new.pihao));
    end if;
    update Store_pihao_pici p
    set sxrq = case when new.sxrq <> coalesce(old.sxrq, '') then new.sxrq else p.sxrq end,
        baozhiqi = case when new.baozhiqi <> coalesce(old.baozhiqi, '') then new.baozhiqi else p.baozhiqi end
    where (p.hw, p.spid, p.pihao) = (new.hw, new.spid, new.pihao);
    -- older ones keep theirs as far as the new quantity goes
    if coalesce(new.shl, 0) <> coalesce(old.shl, 0) then
        update Store_pihao_pici p
        set shl = case when l.is_newest then l.total - least(greatest(l.total, 0), l.older)
                       else least(l.has, greatest(l.total - l.older, 0)) end
        from (select b.GuidPiCi, greatest(b.shl, 0) as has,
                     sum(b.shl) over () + coalesce(new.shl, 0) - coalesce(old.shl, 0) as total,
                     lead(true) over age is null as is_newest,
                     coalesce(sum(greatest(b.shl, 0)) over (age rows between unbounded preceding and 1 preceding),
                              0) as older
              from Store_pihao_pici b where (b.hw, b.spid, b.pihao) = (new.hw, new.spid, new.pihao)
              window age as (order by b.rq, b.GuidPiCi)) l
        where p.GuidPiCi = l.GuidPiCi;
    end if;
    return new;
end $$;

create or replace trigger correct_batches instead of insert or update or delete on sphwph
for each row execute function correct_batches();
