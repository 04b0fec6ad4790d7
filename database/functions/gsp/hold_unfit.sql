-- Medicine that is confirmed as unfit isn't sold any more: its whole batch number waits until somebody has found out
-- which boxes are good, and frees them. The last one who takes a confirmation back frees them, too.
create or replace function hold_unfit() returns trigger
language plpgsql as $$
declare
    alike constant text[] := of_one_number(coalesce(new.GuidPiCi, old.GuidPiCi));
begin
    if tg_op = 'INSERT' then
        update Store_pihao_pici b set dangqzht = '不合格'
        where b.GuidPiCi = any (alike) and coalesce(b.dangqzht, '') in ('', '合格');
    elsif not exists (select from GSP_bhgyp_shenpi r where r.GuidPiCi = any (alike) and r.djbh_tiqu = '') then
        update Store_pihao_pici b set dangqzht = '合格' where b.GuidPiCi = any (alike) and b.dangqzht = '不合格';
    end if;
    return null;
end $$;

create or replace trigger hold_unfit after insert on GSP_bhgyp_shenpi
for each row when (new.djbh_tiqu = '') execute function hold_unfit();
create or replace trigger free_unfit after delete on GSP_bhgyp_shenpi
for each row when (old.djbh_tiqu = '') execute function hold_unfit();
