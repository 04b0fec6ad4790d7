-- What was taken of each of these documents, and whether a request among them is done, also as the shop that ships sees
-- it.
create or replace function mark_all(sources text[]) returns void
language plpgsql as $$
begin
    perform mark_source(s) from unnest(sources) s order by s collate "C";
    update rec_ftphhz h set yitiqu = case when exists (select from taken_from(h.djbh) t where t.quantity > 0) then '是'
                                          else '否' end,
                            is_zx = coalesce((select m.is_zx from SmartPleaseGoodsMaster m where m.djbh = h.djbh),
                                             h.is_zx)
    where h.djbh = any (sources);
end $$;
