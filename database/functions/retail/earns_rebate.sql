-- Whether a line of an open bill counts towards the rewards for a large bill. Special prices and low margins don't where the
-- shop says so.
create or replace function earns_rebate(line tmp_pos_mxls) returns boolean
language sql stable as $$
    select not (line.is_tjsp = '是' and setting('零售控制', '满一定金额优惠特价商品不参与促销', '否') = '是')
           and (s.margin = 0 or line.ml * 100 >= line.je * s.margin)
    from (select cast(setting('零售控制', '满一定金额优惠低于毛利率设定值不参与促销', '0') as numeric) as margin) s;
$$;
