-- Adds points to a card by hand, or takes some away.
create or replace function SBP_ls_jifen_Update(
    CardID text, djbs text, fdbs text, mkbh text, jifen_add numeric, Remark text, username text,
    call_id text default '', out djbh_new text)
language plpgsql as $$
begin
    if coalesce(jifen_add, 0) = 0 then
        perform refuse(1, '调整积分不能为零，请重新填写');
    end if;
    perform lock_for_posting('', cards => array[CardID]);
    djbh_new := call_once(call_id);
    if djbh_new is null then
        djbh_new := next_number(djbs);
        update S_FunctionCalls c set answer = djbh_new where c.call_id = SBP_ls_jifen_Update.call_id;
    end if;
    perform move_card(CardID, djbh_new, '调整', jifen => jifen_add, Remark => Remark, username => username, fdbs => fdbs,
                      call_id => call_id); -- counts once
end $$;
