-- Books the next differences of a long count sheet that is being posted. Answers how many lines wait;
-- SBP_PanDian_Tally_pdb ends it.
create or replace function post_count_portion(clientid text, djbh text, bm text, bgy text, username text,
                                              out waiting integer)
language plpgsql as $$
begin
    perform open_to_post(clientid, djbh);
    waiting := post_differences(djbh, 50, username, bm, bgy);
end $$;
