-- The share of the price that members pay on a member day. The till's goods list works the prices out from it.
create or replace function base_hyrcxfa(koul numeric) returns void
language plpgsql as $$
begin
    if koul is null or koul not between 1 and 100 then
        perform refuse(1, '会员日扣率必须在 1 到 100 之间，例如 88 表示八八折');
    end if;
    update S_ConfigList c set ChildItemInputValue = cast(trim_scale(koul) as text)
    where (c.RootItemName, c.ChildItemName) = ('零售控制', '会员日全场折扣扣率') and c.ChildItemInputValue <> cast(trim_scale(koul) as text);
end $$;
