-- Stores the workstation's invoice (fx: 进 from a supplier, 销 to a customer) and what is invoiced of each line now.
create or replace function save_invoice(clientid text, fapiaoh text, fx text, kaiprq text, beizhu text default '',
                                        call_id text default '') returns void
language plpgsql as $$
declare
    line record;
begin
    if call_once(call_id) is not null then
        return;
    end if;
    if coalesce(fapiaoh, '') = '' then
        perform refuse(1, '发票号码不能为空');
    elsif not exists (select from temp_fapiao_mx l where l.clientid = save_invoice.clientid and l.xzflag = 1) then
        perform refuse(1, '没有选择要开票的商品明细');
    end if;
    lock table fapiaogl in share row exclusive mode; -- two who type the same number
    if exists (select from fapiaogl f where f.fapiaoh = save_invoice.fapiaoh and f.fx = save_invoice.fx) then
        perform refuse(3, '发票号重复，请重新填写');
    end if;
    perform from cwk c where c.djbh in (select h.djbh from temp_fapiao_hz h where h.clientid = save_invoice.clientid)
    order by c.djbh for update;
    for line in select l.djbh, l.spmch, l.shl, r.shl - r.yikfapsl as open,
                       exists (select from ywmxk b where b.djbh = r.djbh and b.chonghRowGuid = r.RowGuid
                               and not exists (select from temp_fapiao_mx o where (o.clientid, o.djbh, o.dj_sn)
                                                                                  = (l.clientid, b.djbh, b.dj_sn))) as is_back
                from temp_fapiao_mx l join ywmxk r using (djbh, dj_sn)
                where l.clientid = save_invoice.clientid and l.xzflag = 1 loop
        if (rule_of(line.djbh)).owed is distinct from (case fx when '销' then 'yshye' else 'yfye' end) then
            perform refuse(1, format('单据 %s 不是%s单据，请更改业务类型或移除单据', line.djbh, case fx when '销' then '销售' else '购进' end));
        elsif line.is_back then
            perform refuse(3, format('单据 %s 的“%s”在选择以后已经冲红，请先点“移除单据”，再重新选择这张单据', line.djbh, line.spmch));
        elsif line.shl * line.open < 0 or abs(line.shl) > abs(line.open) then
            perform refuse(3, format('单据 %s 的“%s”只有 %s 没有开票，不能开 %s', line.djbh, line.spmch, trim_scale(line.open),
                                     trim_scale(line.shl)));
        end if;
    end loop;
    perform sum_invoice(clientid);

    insert into fapiaogl (fapiaoh, fx, djbh, rq, kaiprq, ywy, bm, dwbh, beizhu, yuankpze, kaipze, je, she)
    select save_invoice.fapiaoh, save_invoice.fx, h.djbh, day_in(0), save_invoice.kaiprq,
           h.ywy, h.bm, h.dwbh, save_invoice.beizhu, h.yuankpze, h.kaipze, h.je, h.she
    from temp_fapiao_hz h where h.clientid = save_invoice.clientid
      and exists (select from temp_fapiao_mx l where (l.clientid, l.djbh, l.xzflag) = (h.clientid, h.djbh, 1));
    insert into fapiaodet (fapiaoh, djbh, dj_sn, spid, shl, dj, je, shlv, she, hshj, hsje)
    select save_invoice.fapiaoh, l.djbh, l.dj_sn, l.spid, l.shl, l.dj, l.je, l.shlv, l.she, l.hshj, l.hsje
    from temp_fapiao_mx l where l.clientid = save_invoice.clientid and l.xzflag = 1;
    update ywmxk r set yikfapsl = r.yikfapsl + l.shl
    from temp_fapiao_mx l where l.clientid = save_invoice.clientid and l.xzflag = 1
      and (l.djbh, l.dj_sn) = (r.djbh, r.dj_sn);
    perform mark_invoiced(array(select l.djbh from temp_fapiao_mx l
                                where l.clientid = save_invoice.clientid and l.xzflag = 1));
    delete from temp_fapiao_mx l where l.clientid = save_invoice.clientid;
    delete from temp_fapiao_hz h where h.clientid = save_invoice.clientid;
end $$;
