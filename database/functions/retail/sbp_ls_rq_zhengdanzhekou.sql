-- The whole-bill discount. flag koul: what the bill comes to at this rate; sshje: the rate that gives this amount;
-- ok: every line but the gifts gets the rate. How low a cashier may go is the till's question: a supervisor may allow more.
create or replace function SBP_ls_rq_ZhengDanZheKou(
    lshh text, djlx text, djbs text, ktid text, fdbs text, mkbh text, koul numeric, sshje numeric, flag text,
    out decresult numeric)
language plpgsql as $$
declare
    listed numeric;
begin
    if koul is null or koul not between 0 and 100 then
        perform refuse(1, '折扣必须在 0 到 100 之间，例如打八五折填写 85');
    end if;
    select coalesce(sum(round(l.lshj * l.shl, 2)), 0),
           coalesce(sum(round(l.lshj * SBP_ls_rq_ZhengDanZheKou.koul * 0.01 * l.shl, 2)), 0)
    into listed, decresult
    from tmp_pos_mxls l where l.lshh = SBP_ls_rq_ZhengDanZheKou.lshh and l.youxj <> 98;
    if flag = 'sshje' then
        decresult := coalesce(round(sshje / nullif(listed, 0) * 100, 4), 100);
        if decresult not between 0 and 100 then
            perform refuse(1, format('实收金额必须在 0 到 %s 元之间，请重新填写', listed));
        end if;
    elsif flag = 'ok' then
        update tmp_pos_mxls l set dj = l.lshj * SBP_ls_rq_ZhengDanZheKou.koul * 0.01,
            is_gaijia = case when SBP_ls_rq_ZhengDanZheKou.koul = 100 then '否' else '是' end
        where l.lshh = SBP_ls_rq_ZhengDanZheKou.lshh and l.youxj <> 98;
        perform price_till_line(lshh);
    end if;
end $$;
