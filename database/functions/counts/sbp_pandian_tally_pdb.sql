-- Posts a count sheet.
create or replace function SBP_PanDian_Tally_pdb(clientid text, djbh text, rq text, bm text, bgy text, username text,
                                                 fdbs text default '', mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform post_count(djbh, username, bm, bgy, fdbs);
    update Base_PanDian_New_hz h set is_zx = '是' where h.djbh = SBP_PanDian_Tally_pdb.djbh;
end $$;
