-- How much of a goods paid bills still wait to take from whatever batch is there, less what refunds will bring.
create or replace function waiting_anywhere(spid text, hw text default '') returns numeric
language plpgsql stable as $$
begin
    return (select coalesce(sum(m.shl), 0) from pos_mxls m
    where m.spid = waiting_anywhere.spid and coalesce(m.GuidPiCi, '') = ''
      and (coalesce(waiting_anywhere.hw, '') = '' or m.hw in ('', waiting_anywhere.hw)));
end $$;
