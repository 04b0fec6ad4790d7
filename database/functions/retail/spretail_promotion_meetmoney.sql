-- The reward of a priority that a large bill has earned, as a rebate. The till has reckoned it with the other prices.
create or replace function SPRetail_Promotion_MeetMoney(
    lshh text, djbh text, youxj integer, fdbs text, mkbh text default 'A', out lscx_sshje numeric, out Remark text,
    out lscx_yhje numeric)
language sql stable as $$
    select b.sshje - coalesce(r.money, 0), coalesce(r.remark, ''), coalesce(r.money, 0)
    from (select coalesce(sum(l.sshje), 0) as sshje from tmp_pos_mxls l
          where l.lshh = SPRetail_Promotion_MeetMoney.lshh) b
    left join (select e.* from tmp_pos_mast m, jsonb_to_recordset(m.cuxiao -> 'rebates') e(youxj integer, money numeric,
            remark text)
               where m.lshh = SPRetail_Promotion_MeetMoney.lshh) r on r.youxj = SPRetail_Promotion_MeetMoney.youxj;
$$;
