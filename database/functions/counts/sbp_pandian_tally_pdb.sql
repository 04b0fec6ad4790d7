-- Posts a count sheet as it was looked at, or what post_count_portion has left of it.
create or replace function SBP_PanDian_Tally_pdb(clientid text, djbh text, rq text, bm text, bgy text, username text,
                                                 fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform open_to_post(clientid, djbh);
    perform post_count(djbh, username, bm, bgy, fdbs, case when rq <> '' then picked_day(rq) end);
    update Base_PanDian_New_hz h set is_zx = '是' where h.djbh = SBP_PanDian_Tally_pdb.djbh;
end $$;
