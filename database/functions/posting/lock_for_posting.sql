-- The first call of every posting: locks all that it will touch, in the one order that keeps tills from
-- waiting for each other in a circle. key is what is posted: a held document, a count sheet, a settlement;
-- lock_bill locks a bill. With goods go the packs and the loose units that they are held together with.
create or replace function lock_for_posting(key text, source text[] default '{}', cards text[] default '{}',
                                            spids text[] default '{}', dwbhs text[] default '{}') returns void
language plpgsql as $$
declare
    document text;
begin
    -- A client that stops here, by a power cut or a lost line, must not keep the others waiting for its goods.
    perform set_config('idle_in_transaction_session_timeout', '20s', true);
    if key <> '' then
        perform from dj_gzrec r where r.gzid = key for update;
        perform from pdhz h where h.djbh = key for update;
        perform from Base_PanDian_New_hz h where h.djbh = key for update;
        perform from cwk h where h.djbh = key for update;
    end if;

    for document in select distinct s collate "C" from unnest(source) s where s <> '' order by 1 loop
        perform lock_document(document);
    end loop;

    perform from Base_Info_Card c where c.CardID = any (cards) order by c.CardID collate "C" for update;

    perform from spkfjc f
    where f.spid = any (spids || array(select c.chlsp_spid from chlspdymx c where c.zhhsp_spid = any (spids)
                                       union all
                                       select c.zhhsp_spid from chlspdymx c where c.chlsp_spid = any (spids)))
    order by f.spid collate "C" for update;

    perform from mchk d where d.dwbh = any (dwbhs) order by d.dwbh collate "C" for update;
end $$;
