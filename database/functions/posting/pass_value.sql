-- What lies at one place is worth less by an amount, what lies at another one more, each piece alike. The other goods
-- may be the units of opened packs.
create or replace function pass_value(spid text, hw text, to_spid text, to_hw text, amount numeric) returns void
language plpgsql as $$
begin
    if amount = 0 then
        return;
    end if;
    perform shift_value(spid, hw, '', to_spid, to_hw, '', amount, '{"zhy": "批次成本差额"}');
    update Store_pihao_pici b set gebjj = greatest(round(b.gebjj + c.je / o.shl, 5), 0)
    from (values (pass_value.spid, pass_value.hw, -amount), (to_spid, to_hw, amount)) c(spid, hw, je)
    join spkfk g on g.spid = c.spid and costed_singly(g.chbjs)
    cross join lateral (select sum(s.shl) as shl from Store_pihao_pici s
                        where (s.hw, s.spid) = (c.hw, c.spid) and s.shl > 0) o
    where (b.hw, b.spid) = (c.hw, c.spid) and b.shl > 0;
end $$;
