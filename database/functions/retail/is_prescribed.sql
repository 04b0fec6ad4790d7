-- Whether a prescription names so much of a goods. In a clinic the number is that of the case, whose doctor decides.
create or replace function is_prescribed(number text, spid text, quantity numeric) returns boolean
language sql stable as $$
    select is_prescribed.number <> '' and (
        exists (select from GSP_ChuFang_mx c where (c.djbh, c.spid) = (is_prescribed.number, is_prescribed.spid)
                having sum(c.shl) >= is_prescribed.quantity)
        or not exists (select from GSP_ChuFang_hz p where p.djbh = is_prescribed.number));
$$;
