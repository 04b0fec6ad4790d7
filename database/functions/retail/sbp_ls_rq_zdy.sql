-- The shop's own step after each paid bill, for whoever wants one. It is the shop's: the program only makes an empty
-- one.
do $do$
begin
    if to_regproc('SBP_ls_rq_zdy') is null then
        create function SBP_ls_rq_zdy(
            lshh text, ktid text, djlx text, fdbs text default '', mkbh text default 'A') returns void
        language sql as '';
    end if;
end $do$;
