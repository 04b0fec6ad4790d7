-- Refuses to send goods back to somebody who never delivered them. Of opening stock nobody knows who did.
create or replace function check_supplier(head jsonb, lines tmp_dj_line[]) returns void
language plpgsql stable as $$
declare
    foreign_batch record;
begin
    select l.spid, b.pihao, l.RowGuid as line into foreign_batch
    from unnest(lines) l join Store_pihao_pici b on b.GuidPiCi = l.GuidPiCi
    where b.pici_dwID not in ('', 'DWI00010000', head ->> 'dwbh') limit 1;
    if found then
        perform refuse(1, format('%s批号 %s 不是“%s”供应的，请重新选择批号', goods_label(foreign_batch.spid), foreign_batch.pihao,
                                 (select d.dwmch from mchk d where d.dwbh = head ->> 'dwbh')), foreign_batch.line);
    end if;
end $$;
