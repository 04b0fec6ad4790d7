-- Refuses what a document may not do: values that can't be, more than stock or its source holds, goods or prices of
-- somebody else, a sale above the customer's credit limit.
-- Asked before the save, and once more when all is locked.
create or replace function check_document(rule S_BillPosting, head jsonb, lines tmp_dj_line[]) returns void
language plpgsql as $$
declare
    wanted record;
    verdict record;
    customer mchk;
    credit constant numeric := (select sum(l.hsje) from unnest(lines) l)
        - case when head ->> 'isjs' = '是' then line_number(head, 'sjsz') else 0 end;
    place constant text := coalesce(head ->> 'dchw', nullif(head ->> 'hw', ''));
    branch text;
begin
    if rule.movement in ('settle', 'bill') then
        perform refuse(6, '这种单据不能在这里保存');
    end if;
    if rule.linetb <> '' and cardinality(lines) = 0 then
        perform refuse(1, '单据没有明细，请填写商品后再保存');
    end if;
    if head ->> 'dj_chonghong' <> '是' then        -- a reversal has been compared with the lines that it takes back
        perform check_values(rule, lines);
        perform cast(substring(head ->> 'dhwd' from '-?\d+(?:\.\d+)?') as celsius);       -- on arrival
        perform refuse_unusable(array(select l.spid from unnest(lines) l),
                                array(select l.hw from unnest(lines) l)
                                || array[head ->> 'hw', head ->> 'dchw', head ->> 'drhw'],
                                head ->> 'dwbh');
        foreach branch in array array[head ->> 'from_fdbs', head ->> 'to_fdbs'] loop
            perform from Chain_Info_FenDian f where f.fdbs = branch and f.beactive = '是' for share;
            if not found and branch <> '' then
                perform refuse(6, format('门店“%s”已删除，请重新选择门店', branch));
            end if;
        end loop;
        perform refuse_own_goods(head ->> 'to_fdbs', lines);
        if rule.movement in ('move', 'loss', 'cost') then
            perform refuse(1, format('明细里有不在%s的商品，请删除后重新选择', place_label(place)), l.RowGuid)
            from unnest(lines) l where coalesce(nullif(l.hw, ''), place) <> place;
        end if;
        if rule.movement = 'cost' then
            perform check_costs(lines);
            if not exists (select from unnest(lines) l where l.nchbdj <> l.ychbdj) then
                perform refuse(1, '新成本价和原成本价相同，请先填写新成本价');
            end if;
        elsif rule.movement = 'price' and not exists (select from unnest(lines) l where l.nhshj <> l.yhshj) then
            perform refuse(1, '新价和原价相同，请先填写新价');
        end if;
        if rule.failed = 'refused' then
            perform refuse(6, goods_label(l.spid) || '检验不合格，不能出库，请删除这一行', l.RowGuid)
            from unnest(lines) l where l.gsp_check = '不合格';
        end if;
        if rule.partner = 'customer' and rule.movement <> 'price' and not rule.isreturn then
            perform refuse(6, c.message, l.RowGuid) from unnest(lines) l
            cross join too_cheap(l.spid, coalesce(nullif(l.hw, ''), place), l.hshj) c(message)
            where c.message <> '';
        end if;
        if head ->> 'isjs' = '是' and line_number(head, 'sjsz') < 0 then
            perform refuse(1, '实结金额不能小于零，请重新填写');
        end if;
        perform check_sources(rule, head, lines);
        if rule.isreturn then
            perform check_agreed(rule, head, lines);
        end if;
        if rule.takes = 'back' then
            perform check_supplier(head, lines);
        end if;
    end if;
    if rule.movement = 'price' then
        perform check_agreed(rule, head, lines);
    end if;
    for wanted in select * from goods_leaving(rule, head, lines) loop
        continue when head ->> 'dj_chonghong' = '是'
            and wanted.quantity <= (select sum(b.shl) from same_boxes(wanted.batch) b); -- they are carried back
        select * into verdict from stock_verdict(rule.takes, wanted.spid, wanted.place, wanted.batch, wanted.pihao,
                                                 wanted.quantity);
        if verdict.code = 1 then
            perform refuse(verdict.refusal, verdict.message || '。'
                           || case when head ->> 'dj_chonghong' = '是' then '冲红要整行退回：请先退回或冲红已经出库的，或改用退货单'
                                   else verdict.detail end,
                           (select l.RowGuid from unnest(lines) l
                            where l.spid = wanted.spid and coalesce(l.GuidPiCi, '') = wanted.batch
                              and (wanted.batch <> '' or coalesce(l.pihao, '') = wanted.pihao)
                            order by l.dj_sn desc limit 1));
        end if;
    end loop;
    if rule.movement = 'issue' and rule.owed = 'yshye' and credit > 0 then
        select * into customer from mchk d where d.dwbh = head ->> 'dwbh';
        if customer.xsxde > 0 and customer.yshye + credit > customer.xsxde then
            perform refuse(6, format('单位“%s”信用额度 %s 元，已欠 %s 元，不能再赊销 %s 元，请先收款', customer.dwmch,
                                     as_money(customer.xsxde), as_money(customer.yshye), as_money(credit)));
        end if;
    end if;
end $$;
