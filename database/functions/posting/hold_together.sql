-- A batch number is held or free as a whole: nobody can tell its boxes apart (of_one_number). Who changes the state of some
-- changes it for all, and what comes in under a held number is held. At the end of a transaction, since a window may
-- change several batches one by one.
create or replace function hold_together() returns trigger
language plpgsql as $$
declare
    joins constant boolean := tg_op = 'INSERT' or new.pihao <> old.pihao;
    alike constant text[] := of_one_number(new.GuidPiCi);
    state text;
begin
    select b.dangqzht into state from known_batches b
    where b.GuidPiCi = any (alike) and (joins or b.GuidPiCi = new.GuidPiCi)
    order by coalesce(b.dangqzht, '') in ('', '合格') limit 1;
    update Store_pihao_pici b set dangqzht = state
    where b.GuidPiCi = any (alike) and b.dangqzht is distinct from state;
    update removed_batches b set dangqzht = state
    where b.GuidPiCi = any (alike) and b.dangqzht is distinct from state;
    return null;
end $$;

drop trigger if exists hold_together on Store_pihao_pici;
create constraint trigger hold_together after insert or update of pihao, dangqzht on Store_pihao_pici
deferrable initially deferred for each row execute function hold_together();
