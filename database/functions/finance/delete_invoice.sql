-- Takes a saved invoice back (fx: 进 from a supplier, 销 to a customer): its goods can be invoiced again.
create or replace function delete_invoice(fapiaoh text, fx text, username text default '',
                                          fdbs text default '') returns void
language plpgsql as $$
declare
    documents constant text[] := array(select f.djbh from fapiaogl f
                                       where (f.fapiaoh, f.fx) = (delete_invoice.fapiaoh, delete_invoice.fx));
begin
    perform from cwk c where c.djbh = any (documents) order by c.djbh for update;
    delete from fapiaogl f where (f.fapiaoh, f.fx) = (delete_invoice.fapiaoh, delete_invoice.fx);
    if not found then
        perform refuse(2, format('没有发票 %s，请重新查询', fapiaoh));
    end if;
    with gone as (delete from fapiaodet d where d.fapiaoh = delete_invoice.fapiaoh and d.djbh = any (documents)
                  returning d.*)
    update ywmxk r set yikfapsl = r.yikfapsl - gone.shl from gone where (gone.djbh, gone.dj_sn) = (r.djbh, r.dj_sn);
    perform mark_invoiced(documents);
    perform write_log(username, '发票管理中心', format('删除%s项发票 %s', fx, fapiaoh), fdbs);
end $$;
