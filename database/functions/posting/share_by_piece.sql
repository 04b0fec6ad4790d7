-- The same where each batch has its own cost: every pack of the delivery costs as much more, wherever it is by now.
create or replace function share_by_piece(source ywmxk, delivery text, packs numeric, amount numeric) returns jsonb
language plpgsql as $$
declare
    here constant numeric := (select sum(l.packs) from left_of_delivery(source.spid, delivery) l);
    sold record;
begin
    select array_agg(e.plh) as entries, array_agg(e.shl / coalesce(u.chlxs, 1)) as packs into sold
    from entries_since(source, delivery) e
    join known_batches b on b.GuidPiCi = e.GuidPiCi and b.pici_from = delivery
    left join chlspdymx u on (u.zhhsp_spid, u.chlsp_spid) = (source.spid, b.spid)
    where e.movement not in ('receipt', 'move');
    packs := greatest(packs, here + (select sum(p) from unnest(sold.packs) p));     -- more may have been sold than came
    insert into later_costs as l select s.plh, s.packs / share_by_piece.packs * amount
    from unnest(sold.entries, sold.packs) s(plh, packs)
    on conflict on constraint later_costs_pkey do update set je = l.je + excluded.je;
    return (select coalesce(jsonb_agg(p), '[]')
            from (select l.spid, l.hw, round(sum(l.packs) / share_by_piece.packs * amount, 2) as je
                  from left_of_delivery(source.spid, delivery) l group by l.spid, l.hw) p where p.je <> 0);
end $$;
