-- Refuses more rejected goods than the document before says (source), or else than their batch still holds beside what
-- others have confirmed of it. A document that is changed keeps what it had: its goods may be written off by now.
create or replace function check_rejects(head jsonb, source text) returns void
language plpgsql stable as $$
declare
    quantity constant numeric := line_number(head, 'shl');
    known numeric := (select r.shl from GSP_bhgyp_shenpi r where r.djbh = source);
begin
    if known is null then
        known := (select b.shl from batches_left b where b.GuidPiCi = head ->> 'guidpici')
               - (select coalesce(sum(r.shl), 0) from GSP_bhgyp_shenpi r
                  where r.GuidPiCi = head ->> 'guidpici' and r.djbs = head ->> 'djbs' and r.djbh <> head ->> 'djbh'
                    and r.is_zx = '否');
        known := greatest(known, (select r.shl from GSP_bhgyp_shenpi r where r.djbh = head ->> 'djbh'), 0);
    end if;
    if quantity > known then
        perform refuse(3, format('%s批号 %s 只有 %s%s 可以处理，本单有 %s，请减少数量', goods_label(head ->> 'spid'), head ->> 'pihao',
                                 trim_scale(known), head ->> 'dw', trim_scale(quantity)));
    end if;
end $$;
