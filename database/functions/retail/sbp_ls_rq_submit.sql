-- The paid bill leaves the work tables for pos_..., with all that it books besides stock: takings, debt, points,
-- limits.
create or replace function SBP_ls_rq_submit(
    lshh text, ktid text, djbh text, djlx text, xiaoph_old text default '', fdbs text default '',
    mkbh text default 'A') returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
begin
    perform lock_bill(lshh);
    if is_paid(lshh) then
        return;
    end if;
    select * into bill from tmp_pos_mast m where m.lshh = SBP_ls_rq_submit.lshh;
    if not found then
        perform refuse(2, format('没有流水号为 %s 的小票，请重新开单', lshh));
    end if;
    perform check_signs(bill);
    perform close_slip(coalesce(xiaoph_old, ''), bill.lshh_hj);
    perform number_till_lines(lshh);

    bill.xiaoph := next_receipt(bill.sktid);
    update tmp_pos_mast m
    set (xiaoph, taking, mxls_count) = (select bill.xiaoph, next_taking(), count(*) from tmp_pos_mxls l where l.lshh = bill.lshh)
    where m.lshh = bill.lshh;
    if bill.yhje <> 0 and bill.djlx <> '814' then
        update tmp_pos_mxls l set yhje = s.yhje from rebate_shares(bill.lshh, bill.yhje) s where l.RowID = s.RowID;
    end if;
    perform copy_rows('tmp_pos_mast', 'pos_mast', 'lshh', lshh);
    perform copy_rows('tmp_pos_mxls', 'pos_mxls', 'lshh', lshh,
                      jsonb_build_object('djbh', bill.djbh, 'xiaoph', bill.xiaoph, 'rq', bill.rq));
    update pos_mxls l set pihao = b.pihao, sxrq = b.sxrq -- corrected since it was scanned
    from Store_pihao_pici b where l.lshh = bill.lshh and b.GuidPiCi = l.GuidPiCi
      and (b.pihao, b.sxrq) is distinct from (l.pihao, l.sxrq);
    update pos_mxls l set je = n.je, she = l.sshje - n.je
    from (select t.plh, net_of_tax(t.sshje, t.shlv) as je from pos_mxls t
          where t.lshh = bill.lshh and t.sale_xiaoph = '') n
    where l.lshh = bill.lshh and l.plh = n.plh and (l.je, l.she) is distinct from (n.je, l.sshje - n.je);
    insert into pos_jels select kept.* from tmp_pos_jels j, jsonb_populate_record(null::pos_jels, to_jsonb(j)) kept
    where j.lshh = bill.lshh and (j.sshje <> 0 or j.jsfsid = book_of('cash'));

    -- A batch that was deleted since has these pieces from now on, not only from the day's closing.
    perform batch_at(l.GuidPiCi, l.spid, l.hw) from pos_mxls l
    where l.lshh = bill.lshh and l.shl < 0 and l.GuidPiCi <> ''
      and not exists (select from Store_pihao_pici b where b.GuidPiCi = l.GuidPiCi);

    perform take_tenders(bill);
    if bill.cardid <> '' then
        perform reward_member(bill);
        perform count_member_limits(bill);
    end if;
    -- What comes out of no batch in particular can't wait for the day's closing: until then nobody would see that it is
    -- gone.
    if exists (select from pos_mxls l join spkfk g on g.spid = l.spid
               where l.lshh = bill.lshh and coalesce(l.GuidPiCi, '') = '' and coalesce(g.jingd, '') <> '联营') then
        perform post_bill(lshh);
    end if;
end $$;
