-- A batch number is held or free as a whole: nobody can tell its boxes apart, wherever they lie. Who changes the state
-- of some changes it for all, and what comes in under a held number is held. Without a number all of one receipt are
-- the same. Units of opened packs go with the packs. At the end of a transaction, since a window may change several
-- batches one by one.
create or replace function hold_together() returns trigger
language plpgsql as $$
declare
    joins constant boolean := tg_op = 'INSERT' or new.pihao <> old.pihao;
    alike text[];
    state text;
begin
    alike := array(select b.GuidPiCi from Store_pihao_pici b
                   where b.pihao = new.pihao and (b.pihao <> '' or b.pici_from = new.pici_from)
                     and (b.spid = new.spid or not joins and b.spid in (
                         select c.chlsp_spid from chlspdymx c where c.zhhsp_spid = new.spid)));
    select b.dangqzht into state from Store_pihao_pici b
    where b.GuidPiCi = any (alike) and (joins or b.GuidPiCi = new.GuidPiCi)
    order by coalesce(b.dangqzht, '') in ('', '合格') limit 1;
    if found then
        update Store_pihao_pici b set dangqzht = state
        where b.GuidPiCi = any (alike) and b.dangqzht is distinct from state;
    end if;
    return null;
end $$;

drop trigger if exists hold_together on Store_pihao_pici;
create constraint trigger hold_together after insert or update of pihao, dangqzht on Store_pihao_pici
deferrable initially deferred for each row execute function hold_together();
