-- A suspended bill comes back into the open, empty one. Its rows are taken away, so no other till gets it too. Again,
-- after a lost answer: its goods are there.
create or replace function SBP_ls_GuaZhang(
    djlx text, djbs text, lshh text, ktid text, djbh text, gzdjbh text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform from gz_pos_mast m where m.gzdjbh = SBP_ls_GuaZhang.gzdjbh for update;
    if not found and exists (select from tmp_pos_mxls l
                             where (l.lshh, l.sktid) = (SBP_ls_GuaZhang.lshh, SBP_ls_GuaZhang.ktid)) then
        return;
    elsif not found then
        perform refuse(3, format('挂账单 %s 已经被提取或删除，请刷新后重新选择', gzdjbh));
    end if;
    perform copy_rows('gz_pos_mxls', 'tmp_pos_mxls', 'gzdjbh', gzdjbh, jsonb_build_object('lshh', lshh, 'sktid', ktid));
    perform number_till_lines(lshh);
    perform renew_till_lines(lshh);
    delete from gz_pos_mxls l where l.gzdjbh = SBP_ls_GuaZhang.gzdjbh;
    delete from gz_pos_mast m where m.gzdjbh = SBP_ls_GuaZhang.gzdjbh;
end $$;
