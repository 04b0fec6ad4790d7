-- Locks a count sheet that is posted as it was looked at at a workstation: with what has been counted since, it has to
-- be opened again. Once the first differences are booked, nothing more is counted.
create or replace function open_to_post(clientid text, djbh text) returns void
language plpgsql as $$
begin
    perform open_sheet(djbh);
    if is_being_posted(djbh) then
        return;
    end if;
    perform keep_counts(djbh);
    if exists (select m.dj_sn, m.shpshl from Base_PanDian_New_mx m
               where m.djbh = open_to_post.djbh and m.IsNo_PanDian = '是'
               except select r.dj_sn, r.shpshl from temp_PanDian_Tally_Records r
               where (r.clientid, r.djbh) = (open_to_post.clientid, open_to_post.djbh)) then
        perform refuse(3, '打开以后又有人录入了盘点数量，请重新打开盘点表核对');
    end if;
end $$;
