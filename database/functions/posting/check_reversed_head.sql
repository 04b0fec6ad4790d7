-- Refuses a reversal whose partner isn't the one of the document that it takes back: another one's account would change.
create or replace function check_reversed_head(djbh text, head jsonb) returns void
language plpgsql stable as $$
declare
    posted constant text := (select c.dwbh from cwk c where c.djbh = check_reversed_head.djbh);
begin
    if posted <> '' and posted is distinct from head ->> 'dwbh' then
        perform refuse(1, format('单据 %s 是“%s”的，冲红时不能更改单位，请重新选择冲红单据', djbh,
                                 (select d.dwmch from mchk d where d.dwbh = posted)));
    end if;
end $$;
