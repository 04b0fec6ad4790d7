-- The whole-bill discount. flag koul: what the bill comes to at this rate; sshje: the rate that gives this amount;
-- ok: every line but the gifts gets the rate, unless it costs less already. How low a cashier may go is the till's question:
-- a supervisor may allow more.
create or replace function SBP_ls_rq_ZhengDanZheKou(
    lshh text, djlx text, djbs text, ktid text, fdbs text, mkbh text, koul numeric, sshje numeric, flag text,
    out decresult numeric)
language plpgsql as $$
declare
    rate constant numeric := koul * 0.01;
    most numeric; -- without a discount
begin
    if koul is null or koul not between 0 and 100 then
        perform refuse(1, '折扣必须在 0 到 100 之间，例如打八五折填写 85');
    end if;
    select coalesce(sum(round(undiscounted_price(l) * l.shl, 2)), 0),
           coalesce(sum(round(least(undiscounted_price(l), l.lshj * rate) * l.shl, 2)), 0)
    into most, decresult
    from tmp_pos_mxls l where l.lshh = SBP_ls_rq_ZhengDanZheKou.lshh and l.youxj <> 98;
    if flag = 'sshje' then
        if sshje not between 0 and most then
            perform refuse(1, format('实收金额必须在 0 到 %s 元之间，请重新填写', most));
        end if;
        -- Lines that cost less than this share of their list price keep what they cost; the others bear the rest.
        select round((sshje - s.kept) / s.listed * 100, 4) into decresult
        from (select t.share, sum(t.listed) over (order by t.share desc, t.plh desc) as listed,
                     most - sum(t.cost) over (order by t.share desc, t.plh desc) as kept
              from (select l.plh, undiscounted_price(l) / l.lshj as share, l.lshj * l.shl as listed,
                           round(undiscounted_price(l) * l.shl, 2) as cost
                    from tmp_pos_mxls l
                    where l.lshh = SBP_ls_rq_ZhengDanZheKou.lshh and l.youxj <> 98 and l.lshj * l.shl > 0) t) s
        where sshje - s.kept <= s.share * s.listed + 0.01 order by s.share, s.listed desc limit 1;
        decresult := least(coalesce(decresult, 100), 100);
    elsif flag = 'ok' then
        update tmp_pos_mxls l set dj = least(undiscounted_price(l), l.lshj * rate),
            is_gaijia = case when rate = 1 then '否' when l.lshj * rate < undiscounted_price(l) then '是' else l.is_gaijia end
        where l.lshh = SBP_ls_rq_ZhengDanZheKou.lshh and l.youxj <> 98;
        perform price_till_line(lshh);
    end if;
end $$;
