-- The purchases of a goods from a day on, at the prices that are agreed by now.
create or replace function SPQuery_spdpfx_gjxx(BeginDate text, spid text, fdbs text default '', mkbh text default 'A')
returns table (djbh text, rq text, danwbh text, dwmch text, pihao text, sxrq text, shl numeric, hshj numeric,
               hsje numeric)
language sql stable as $$
    select l.djbh, l.rq, l.danwbh, l.dwmch, l.pihao, l.sxrq, p.quantity, p.price,
           case when p.price = round(l.hshj, 6) and p.quantity = l.shl then l.hsje
                else round(p.price * p.quantity, 2) end
    from document_lines_of('yfye', BeginDate, spid) l cross join lateral agreed_prices(l.djbh, l.dj_sn) p;
$$;
