-- Tells at once when the share of the price that members pay on a member day can't be used. The till's goods list works
-- the prices out from the setting. `koul` is what a client takes for it: one that hasn't heard of a change changes
-- nothing.
create or replace function base_hyrcxfa(koul numeric) returns void
language plpgsql stable as $$
begin
    if koul is null or koul not between 1 and 100
       or setting('零售控制', '会员日全场折扣扣率', '100') !~ '^([1-9]\d?(\.\d+)?|100(\.0+)?)$' then
        perform refuse(1, '会员日扣率必须在 1 到 100 之间，例如 88 表示八八折');
    end if;
end $$;
