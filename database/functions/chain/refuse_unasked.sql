-- A delivery to another shop is taken back only when that shop has said that it hasn't received it: the goods would be
-- in both.
create or replace function refuse_unasked(posted ywmxk) returns void
language plpgsql stable as $$
begin
    if (rule_of(posted.djbh)).movement = 'send' and is_elsewhere(posted.to_fdbs) and not exists (
            select from recalls(posted.djbh) l
            where l.answered is not null and l.fault = '' and l.content ? posted.RowGuid) then
        perform refuse(3, format('%s还没有答复单据 %s 有没有收货，不能冲红，请重新选择冲红单据', shop_label(posted.to_fdbs), posted.djbh));
    end if;
end $$;
