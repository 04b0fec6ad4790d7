-- What becomes of an article's promotion at a moment (yyyy-mm-ddHH:MM:SS): the tills sell by it, and the hall lists it so.
-- One without days runs until it is deleted, and so does 满xx盒打xx折 (95), whatever days it has.
create or replace function offer_state(
    offer cuxfamx, moment text default day_in(0) || to_char(localtimestamp, 'hh24:mi:ss')) returns text
language sql stable as $$
    select case when setting('零售控制', '启用商品促销', '否') <> '是' then '未启用'
                when offer.youxj = 95 then '进行中'
                when moment < offer.cxksrq || offer.cxkssj then '未开始'
                when offer.cxjsrq <> '' and moment > offer.cxjsrq || coalesce(nullif(offer.cxjssj, ''), '24') then '已结束'
                else '进行中' end
$$;
