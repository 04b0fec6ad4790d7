-- Refuses more rejected goods than the document before says (source), or else than their batch still holds beside those
-- about which something else is under way, in whatever stage and wherever they have been carried. A document that is
-- changed keeps what it had: its goods may be written off by now.
create or replace function check_rejects(head jsonb, source text) returns void
language plpgsql stable as $$
declare
    quantity constant numeric := line_number(head, 'shl');
    known numeric := left_to_approve(source, head ->> 'djbh');
    alike constant text[] := array(select b.GuidPiCi from known_batches asked
                                   join known_batches b using (spid, pici_from, pihao)
                                   where asked.GuidPiCi = head ->> 'guidpici');
    others numeric;
    other text;
begin
    if known is null then
        select coalesce(sum(left_to_approve(r.djbh)), 0), max(r.djbh) into others, other from GSP_bhgyp_shenpi r
        where r.GuidPiCi = any (alike) and r.djbh <> head ->> 'djbh' and r.is_zx = '否'
          and coalesce(r.GSP_Agree_QS, '') <> '否';
        known := (select least(sum(b.shl) - others, sum(b.shl) filter (where b.GuidPiCi = head ->> 'guidpici'))
                  from batches_left b where b.GuidPiCi = any (alike));
        known := greatest(known, (select r.shl from GSP_bhgyp_shenpi r where r.djbh = head ->> 'djbh'), 0);
    end if;
    if quantity > known then
        perform refuse(3, format('%s批号 %s 只有 %s%s 可以处理%s，本单有 %s，请减少数量', goods_label(head ->> 'spid'),
                                 head ->> 'pihao', trim_scale(known), head ->> 'dw',
                                 '（其余的已在单据 ' || other || ' 里）', trim_scale(quantity)));
    end if;
end $$;
