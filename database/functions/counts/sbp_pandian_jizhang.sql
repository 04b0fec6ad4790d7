-- Posts a count sheet of the older kind. Lines that nobody has counted go; the window has asked.
create or replace function SBP_PanDian_jizhang(djbh text, username text, fdbs text default '',
                                               mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform post_count(djbh, username, fdbs => fdbs);
    delete from pdmx m where m.djbh = SBP_PanDian_jizhang.djbh and m.pdbz <> '是';
    update pdhz h set pdbz = '是', username = SBP_PanDian_jizhang.username, psje = c.je
    from cwk c where h.djbh = SBP_PanDian_jizhang.djbh and c.djbh = h.djbh;
end $$;
