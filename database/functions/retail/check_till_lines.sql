-- Refuses an open bill whose lines don't make its total, that takes what stock doesn't allow, or that gives back more
-- than was sold. Goods whose batch another till has emptied meanwhile come out of others.
create or replace function check_till_lines(lshh text) returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
    line record;
    verdict record;
    total numeric;
begin
    select * into bill from tmp_pos_mast m where m.lshh = check_till_lines.lshh;
    if not found then
        perform refuse(2, format('没有流水号为 %s 的小票，请重新开单', lshh));
    end if;
    select sum(l.sshje) into total from tmp_pos_mxls l where l.lshh = check_till_lines.lshh;
    if total is null then
        perform refuse(1, '小票里没有商品，请先录入商品');
    elsif total is distinct from bill.sshje + bill.moling + bill.yhje then
        perform refuse(1, format('商品金额合计 %s 元与小票金额 %s 元不一致，请返回后重新结账', total, bill.sshje + bill.moling + bill.yhje));
    end if;
    select l.plh into line from tmp_pos_mxls l where l.lshh = check_till_lines.lshh
      and coalesce(l.spid, '') = '' limit 1;
    if found then
        perform refuse(1, format('第 %s 行没有商品，请删除后重新录入', line.plh));
    end if;
    perform spread_till_lines(lshh);
    if (mobile_order(lshh)).state = '已付' then
        return; -- the money has moved by phone: what other tills have done meanwhile is no reason to refuse
    end if;
    perform refuse_unusable(array_agg(l.spid), array_agg(l.hw)) from tmp_pos_mxls l
    where l.lshh = check_till_lines.lshh and coalesce(l.sale_xiaoph, '') = '';
    perform refuse(6, format('%s一次最多只能销售 %s，本单有 %s，请减少数量', goods_label(g.spid), trim_scale(g.MaxSaleVolume), trim_scale(s.shl)))
    from (select l.spid, sum(l.shl) as shl from tmp_pos_mxls l where l.lshh = check_till_lines.lshh group by l.spid) s
    join spkfk g on g.spid = s.spid
    where g.MaxSaleVolume > 0 and s.shl > g.MaxSaleVolume;
    perform check_member_limits(bill);
    if bill.djlx <> '814' then
        perform check_rebate(lshh, bill.yhje);
    end if;
    for line in select s.spid, s.isChosen, v.*
                from (select l.spid, l.hw, l.GuidPiCi, l.pihao, sum(l.shl) as shl, bool_or(l.shl > 0) as isSold,
                             bool_or(l.is_xuanpihao = '是') as isChosen
                      from tmp_pos_mxls l where l.lshh = check_till_lines.lshh and coalesce(l.sale_xiaoph, '') = ''
                      group by l.spid, l.hw, l.GuidPiCi, l.pihao) s
                -- what is sold must be good, also when as much comes back
                cross join lateral stock_verdict('till', s.spid, s.hw, s.GuidPiCi, s.pihao,
                                                 case when s.isSold then greatest(s.shl, 0.01) else s.shl end) v
                where v.code = 1 and (s.shl > 0 or v.refusal = 6) loop
        if line.refusal = 5 and not line.isChosen then        -- other batches, or packs to be opened, may have the rest
            select v.* into verdict from stock_verdict('till', line.spid, '', '', '', (
                select sum(l.shl) from tmp_pos_mxls l where (l.lshh, l.spid) = (check_till_lines.lshh, line.spid))) v;
            continue when verdict.code <> 1;
            line.message := verdict.message;
        end if;
        perform refuse(line.refusal, line.message || '。' || line.detail);
    end loop;
    perform refuse(5, p.message || '。' || p.detail) from packs_lacking(lshh) p where p.refuses;
    for line in select l.spid, l.sale_xiaoph, coalesce(f.shl, 0) as open
                from (select t.spid, t.sale_xiaoph, t.sale_plh, -sum(t.shl) as shl from tmp_pos_mxls t
                      where t.lshh = check_till_lines.lshh and t.sale_xiaoph <> ''
                      group by t.spid, t.sale_xiaoph, t.sale_plh) l
                left join lateral refundable(l.sale_xiaoph) f on f.plh = l.sale_plh
                where l.shl > coalesce(f.shl, 0) loop
        perform refuse(5, format('%s在小票 %s 里只剩 %s 可退，请重新选择退货明细', goods_label(line.spid), line.sale_xiaoph,
                                 trim_scale(line.open)));
    end loop;
end $$;
