-- Whether stock and batch allow the quantity of a line, together with the bill's other lines of the batch; or, when no
-- batch is named, of the goods.
create or replace function SBP_ls_dj_field_verify(
    lshh text, djlx text, djbs text, ktid text, fdbs text, mkbh text, fieldname text, spid text, GuidPiCi text,
    plh integer, shl numeric, dj numeric, lshj numeric, hw text, pihao text, dzyid text)
returns table (message text, detail text, code integer)
language plpgsql stable as $$
declare
    others numeric;
begin
    select coalesce(sum(l.shl), 0) into others from tmp_pos_mxls l
    where (l.lshh, l.spid) = (SBP_ls_dj_field_verify.lshh, SBP_ls_dj_field_verify.spid)
      and coalesce(SBP_ls_dj_field_verify.GuidPiCi, '') in ('', l.GuidPiCi)
      and l.plh is distinct from SBP_ls_dj_field_verify.plh;
    return query
    select v.message, v.detail, case when djlx = '814' then 2 else v.code end
    from stock_verdict('till', spid, coalesce(hw, ''), coalesce(GuidPiCi, ''), coalesce(pihao, ''), others + shl) v;
end $$;
