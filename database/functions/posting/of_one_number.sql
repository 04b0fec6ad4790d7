-- The batches that nobody can tell apart from one, itself among them: all of its number, wherever they lie, with the loose
-- units and the packs that these came out of, also those that somebody has deleted. Without a number all of one receipt
-- are the same.
create or replace function of_one_number(GuidPiCi text) returns text[]
language plpgsql stable as $$
declare
    asked known_batches;
    goods text[];
begin
    select * into asked from known_batches b where b.GuidPiCi = of_one_number.GuidPiCi;
    goods := asked.spid || array(select c.chlsp_spid from chlspdymx c where c.zhhsp_spid = asked.spid
                                 union select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = asked.spid);
    return array(select b.GuidPiCi from known_batches b
                 where b.spid = any (goods) and b.pihao = asked.pihao
                   and (b.pihao <> '' or b.pici_from = asked.pici_from));
end $$;
