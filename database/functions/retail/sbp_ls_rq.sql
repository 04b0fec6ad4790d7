-- The day's closing: the goods of all paid bills that still wait leave the stock. A jzid of asterisks means every
-- account. Tills go on selling; what they take in meanwhile waits for the next closing. `closed` bills went before, in
-- portions.
create or replace function SBP_ls_rq(jzid text, fdbs text, mkbh text default 'A', closed integer default 0,
                                     username text default '') returns void
language plpgsql as $$
begin
    perform write_log(username, '零售日清', format('零售日清：%s 张小票', closed + close_bills(jzid, fdbs)), fdbs);
end $$;
