-- The low prices that members get only for so many pieces: within some days (cxts), which counts before the one a day;
-- and what this card has bought of them meanwhile. The shop's settings are asked for only when there is a limit.
create or replace function member_limits(cardid text, spid text, day text)
returns table (cxts integer, quantity numeric, cxjg numeric, bought numeric, last text)
language plpgsql stable as $$
begin
    return query
    select greatest(l.cxts, 1), greatest(l.cxshl, 1), cast(l.cxjg as numeric), coalesce(b.xsshl, 0), b.rq
    from Promotion_hyxg l
    cross join lateral (
        select sum(s.xsshl) as xsshl, max(s.rq) as rq from Retail_Promotion_hyxgspsl s
        where (s.CardID, s.spid) = (member_limits.cardid, l.spid) and s.CardID <> '' and s.xsshl > 0
          and s.rq > to_char(cast(member_limits.day as date) - l.cxts, 'yyyy-mm-dd')) b
    where l.spid = member_limits.spid
      and case when l.cxjg > 0 then setting('零售控制', '会员按天数设置限购商品数量', '否') = '是' end
    union all
    select 0, cast(l.xgshl as numeric), cast(l.cxjg as numeric), greatest(b.xsshl, 0), b.rq
    from hyxgspmx l
    left join hyxgspcs b on (b.cardid, b.spid, b.rq) = (member_limits.cardid, l.spid, member_limits.day)
    where l.spid = member_limits.spid
      and case when member_limits.day between l.cxksrq and l.cxjsrq
               then setting('零售控制', '启用会员限购商品', '否') = '是' end;
end $$;
