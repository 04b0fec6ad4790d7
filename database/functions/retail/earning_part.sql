-- Which part of a submitted bill earns points: what wasn't paid with some.
create or replace function earning_part(lshh text) returns numeric
language plpgsql stable as $$
begin
    return (select 1 - coalesce(sum(j.sshje) filter (where j.jsfsid = book_of('points')) / nullif(sum(j.sshje), 0), 0)
            from (select p.jsfsid, p.sshje from pos_jels p where p.lshh = earning_part.lshh
                  union all select r.jsfsid, r.sshje from retjels r where r.lshh = earning_part.lshh) j);
end $$;
